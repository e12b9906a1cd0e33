#include <gtest/gtest.h>

#include <vector>

#include "../TraceRecorder.h"
#include "zyn/core/parameters/ITexture2D.h"
#include "zyn/core/parameters/Texture.h"

namespace {

using ZYN::Ref;

class Picture : public ZYN::Texture, public virtual ZYN::ITexture2D {
    ZYN_ASSET_TYPE(Picture, Texture)

public:
    Picture() = default;
    int32_t getWidth() const override { return 0; }
    int32_t getHeight() const override { return 0; }
    int32_t getMipLevelCount() const override { return 0; }
    void setSize(int32_t, int32_t) override {}
    void clearCachedTiles(int32_t, int32_t, int32_t, int32_t) override {}
    void setCallback(const Ref<ICallback>&) override {}
};

class Gadget : public ZYN::ParameterCollection {
public:
    explicit Gadget() {
        addFloatParameter("Colour", mColor, 4, ZYN::HINT_COLOR_RGBA);
        addBoolParameter("On", &mbOn);
        addIntParameter("Count", mCounts, 2);
        addCharParameter("Name", mName, 8, ZYN::HINT_STRING);
        addDoubleParameter("Time", &mTime);
        addRefParameter("Map", &mpMap);
    }
    void parameterChanged(int index) override { mHeard.push_back(index); }

    float mColor[4] = {1, 2, 3, 4};
    bool mbOn = false;
    int mCounts[2] = {1, 2};
    char mName[8] = "gadget.";
    double mTime = 0;
    Ref<ZYN::Texture> mpMap;
    std::vector<int> mHeard;

    using ZYN::ParameterCollection::addIntParameter;
};

TEST(Parameters, WritesReachTheOwnersMembers) {
    Gadget gadget;
    const uint32_t stamp = gadget.getParameterStamp();
    EXPECT_TRUE(gadget.setParameter("Colour", 5.0f, 6.0f, 7.0f));
    EXPECT_FLOAT_EQ(gadget.mColor[2], 7);
    EXPECT_FLOAT_EQ(gadget.mColor[3], 4);
    EXPECT_TRUE(gadget.setParameter(1, true));
    EXPECT_TRUE(gadget.setParameter("Time", 0.5));
    EXPECT_TRUE(gadget.mbOn && gadget.mTime == 0.5);
    const int counts[] = {7, 8, 9}; // one too many
    EXPECT_TRUE(gadget.setParameter("Count", counts, 3));
    EXPECT_TRUE(gadget.setParameter("Count", counts, 0)); // writes nothing, but counts as a write
    int read[2];
    EXPECT_TRUE(gadget.getParameter("Count", read));
    EXPECT_TRUE(read[0] == 7 && read[1] == 8);
    EXPECT_EQ(gadget.mHeard, (std::vector{0, 1, 4, 2, 2}));
    EXPECT_TRUE(ZYN::IsLaterStamp(gadget.getParameterStamp(), stamp));
}

TEST(Parameters, TextEndsWithinItsMember) {
    Gadget gadget;
    EXPECT_TRUE(gadget.setParameter("Name", "box\0rest", 8));
    EXPECT_EQ(std::string(gadget.mName, 8), std::string("box\0et.\0", 8));
    EXPECT_TRUE(gadget.setParameter("Name", "far too long", 12));
    EXPECT_STREQ(gadget.mName, "far too");
    EXPECT_TRUE(gadget.setParameter("Name", "ab", 2));
    EXPECT_STREQ(gadget.mName, "ab");
    gadget.mColor[0] = 0;
    char read[8];
    EXPECT_TRUE(gadget.getParameter("Name", read));
    EXPECT_STREQ(read, "ab");
}

TEST(Parameters, TexturesAreHeld) {
    Gadget gadget;
    const Ref<ZYN::ITexture2D> picture(new Picture);
    EXPECT_TRUE(gadget.setParameter("Map", picture));
    EXPECT_EQ(picture->getRefCount(), 2u);
    Ref<ZYN::ITexture> read;
    EXPECT_TRUE(gadget.getParameter("Map", &read));
    EXPECT_EQ(Ref<ZYN::ITexture2D>(read), picture);
    read = nullptr;
    EXPECT_TRUE(gadget.setParameter("Map", nullptr));
    EXPECT_EQ(picture->getRefCount(), 1u);
    EXPECT_EQ(gadget.mHeard, (std::vector{5, 5}));
}

TEST(Parameters, WrongNamesIndicesAndTypesChangeNothing) {
    Gadget gadget;
    TraceRecorder trace;
    const double doubles[] = {9, 9, 9, 9};
    const bool bools[] = {true, true};
    double read = 1;
    EXPECT_FALSE(gadget.setParameter("Colour", doubles, 4));
    EXPECT_FALSE(gadget.setParameter("colour", 1.0f));
    EXPECT_FALSE(gadget.setParameter("Colour ", 1.0f));
    EXPECT_FALSE(gadget.setParameter(-1, 1));
    EXPECT_FALSE(gadget.setParameter(6, 1));
    EXPECT_FALSE(gadget.setParameter("Colour", nullptr));
    EXPECT_FALSE(gadget.getParameter("Colour", &read));
    EXPECT_TRUE(trace.text().empty());
    EXPECT_FALSE(gadget.setParameter("Count", bools, 2));
    EXPECT_NE(trace.text().find(", [ mParamList[nIndex]->mType == ZYN::BOOL ]\n"),
              std::string::npos);
    EXPECT_TRUE(gadget.mHeard.empty());
    EXPECT_TRUE(gadget.mColor[0] == 1 && gadget.mColor[3] == 4 && gadget.mCounts[0] == 1);
    EXPECT_EQ(read, 1);
}

TEST(Parameters, InfoFollowsTheOrderOfRegistration) {
    Gadget gadget;
    const char* name;
    ZYN::PARAMETER_HINT hint;
    ZYN::DATA_TYPE type;
    int count;
    ASSERT_TRUE(gadget.getParameterInfo(3, &name, &hint, &type, &count));
    EXPECT_STREQ(name, "Name");
    EXPECT_TRUE(hint == ZYN::HINT_STRING && type == ZYN::CHAR && count == 8);
    EXPECT_FALSE(gadget.getParameterInfo(6, &name, &hint, &type, &count));

    // A second one of a name is found by its index alone; one without values is told about.
    TraceRecorder trace;
    EXPECT_EQ(gadget.addIntParameter("Count", gadget.mCounts, 0), 6);
    EXPECT_NE(trace.text().find("[ nNumValues>0 ]\n - Invalid value count! -\n"),
              std::string::npos);
    EXPECT_EQ(gadget.findParameter("Count"), 2);
    EXPECT_TRUE(gadget.setParameter(6, 5));
    EXPECT_EQ(gadget.mCounts[0], 1);
}

} // namespace
