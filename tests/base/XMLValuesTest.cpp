#include "base/QelXMLValues.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <string>

#include "base/QelXMLDocProvider.h"

namespace {

class XMLValues : public testing::Test {
protected:
    const TiXmlElement* Parse(const char* children) {
        fDocument.Clear();
        fDocument.Parse((std::string("<root>") + children + "</root>").c_str());
        return fDocument.RootElement();
    }

    TiXmlDocument fDocument;
};

void ExpectEqual(const QelVector4& value, const QelVector4& expected) {
    for (int i = 0; i < 4; ++i)
        EXPECT_FLOAT_EQ(value[i], expected[i]) << i;
}

TEST_F(XMLValues, ReadNumbersTextsAndFlags) {
    const TiXmlElement* root = Parse(
        "<f value='2.5'/><i value='-3'/><bad value='x'/><none/><on flag='2'/><s value='1234567'/>"
        "<v X='1' Z='3'/>");
    float real = 9;
    EXPECT_TRUE(QelXMLReadFloat(root, "f", &real));
    EXPECT_EQ(real, 2.5f);
    EXPECT_TRUE(QelXMLReadFloat(root, "bad", &real));
    EXPECT_EQ(real, 0);
    int32_t whole = 9;
    EXPECT_TRUE(QelXMLReadInt(root, "i", &whole));
    EXPECT_EQ(whole, -3);
    for (const char* name : {"none", "missing"}) {
        EXPECT_FALSE(QelXMLReadInt(root, name, &whole));
        EXPECT_FALSE(QelXMLReadFloatDefault(&real, 7, name, root));
    }
    EXPECT_EQ(whole, -3);
    EXPECT_EQ(real, 7);
    EXPECT_FALSE(QelXMLReadInt(nullptr, "i", &whole));
    EXPECT_FALSE(QelXMLReadInt(&fDocument, "root", &whole)) << "a document is no element";

    bool flag = false;
    EXPECT_TRUE(QelXMLReadFlag(root, "on", &flag));
    EXPECT_TRUE(flag);
    EXPECT_FALSE(QelXMLReadFlagDefault(&flag, true, "none", root));
    EXPECT_TRUE(flag);

    char text[8] = "old";
    EXPECT_FALSE(QelXMLReadString(root, "s", text, 7));
    EXPECT_STREQ(text, "old");
    EXPECT_TRUE(QelXMLReadString(root, "s", text, 8));
    EXPECT_STREQ(text, "1234567");

    QelVector4 point;
    EXPECT_TRUE(QelXMLReadPointDefault(&point, {5, 5, 5, 1}, "v", root));
    ExpectEqual(point, {1, 0, 3, 1});
    EXPECT_FALSE(QelXMLReadPointDefault(&point, {5, 5, 5, 1}, "missing", root));
    ExpectEqual(point, {5, 5, 5, 1});
}

TEST_F(XMLValues, ReadColorsWholeOrNotAtAll) {
    const QelVector4 fallback = {0.1f, 0.2f, 0.3f, 0.4f};
    const struct {
        const char* attributes;
        bool succeeds;
        QelVector4 color;
    } cases[] = {
        {"R='255' G='0' B='0'", true, {1, 0, 0, 1}},
        {"R='0' G='51' B='0' A='-255'", true, {0, 0.2f, 0, -1}},
        {"R='256' G='0' B='0'", false, fallback},
        {"R='1' G='0' B='0' A='256'", false, fallback},
        {"R='1' G='0'", false, fallback},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.attributes);
        const TiXmlElement* root = Parse((std::string("<c ") + c.attributes + "/>").c_str());
        QelVector4 color;
        EXPECT_EQ(QelXMLReadColorDefault(&color, fallback, "c", root), c.succeeds);
        ExpectEqual(color, c.color);
    }
}

TEST_F(XMLValues, WriteWhatTheReadersRead) {
    TiXmlElement root("root");
    QelXMLWriteFloat(0.125f, "f", &root);
    QelXMLWriteFlag(true, "flag", &root);
    QelXMLWriteVector3({1, -2, 0.5f}, "v", &root);
    QelXMLWriteColor({1.5f, 0.5f, -1, NAN}, "c", &root);
    TiXmlPrinter printer;
    printer.SetStreamPrinting();
    root.Accept(&printer);
    EXPECT_EQ(printer.Str(),
              "<root><f value=\"0.125\" /><flag flag=\"1\" />"
              "<v X=\"1\" Y=\"-2\" Z=\"0.5\" />"
              "<c R=\"255\" G=\"128\" B=\"0\" A=\"0\" /></root>");
}

int gLoads = 0;

// Fills the whole buffer first and leaves no terminator of its own.
int16_t LoadFile(const char* name, void* buffer, uint32_t size) {
    ++gLoads;
    const std::string file = name;
    if (file == "missing.xml") return -1;
    std::string text = file == "broken.xml" ? "<a>" : "<a/>";
    if (file == "full.xml") text.resize(size, ' ');
    std::memcpy(buffer, text.data(), text.size());
    return 0;
}

TEST(XMLDocProvider, ServesOneFileForItsWholeLife) {
    gLoads = 0;
    QelXMLDocProvider provider(LoadFile);
    EXPECT_EQ(provider.GetDocument(nullptr), nullptr);
    EXPECT_EQ(provider.GetDocument("missing.xml"), nullptr);
    EXPECT_EQ(provider.GetDocument("broken.xml"), nullptr);
    TiXmlDocument* document = provider.GetDocument("full.xml");
    ASSERT_TRUE(document);
    EXPECT_STREQ(document->RootElement()->Value(), "a");
    EXPECT_EQ(provider.GetDocument("missing.xml"), document);
    EXPECT_EQ(gLoads, 3);
    provider.ReleaseDocument();
    EXPECT_EQ(provider.GetDocument("missing.xml"), nullptr);
    EXPECT_EQ(QelXMLDocProvider(nullptr).GetDocument("full.xml"), nullptr);
}

} // namespace
