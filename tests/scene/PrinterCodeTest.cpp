/*
 * Checks how a feed profile is cut into steps of constant feed, which visitor overload a command
 * reaches, and how a move sequence is measured, cloned and shifted. The visitor writes one sign
 * per call, so the expected string is the whole trace in order.
 */
#include "scene/print/QelPrinterCode.h"

#include <gtest/gtest.h>

namespace {

QelPrinterCodeFeedProfile MakeProfile(float feed, float position, float endFeed) {
    QelPrinterCodeFeedProfile profile(feed);
    profile.AddFeedPoint(position, endFeed);
    return profile;
}

TEST(PrinterFeed, BecomesStepsOfConstantFeed) {
    // The feed rises evenly from 0 to 600, so after equal times it has grown by 60 and the
    // position is 0.1 times the square of the step number. A step runs at the mean of its ends: 0
    // and 60 give 30.
    QelPrinterCodeFeedProfile profile = MakeProfile(0, 10, 600);
    constexpr float kSteps[][2] = {{0, 30},     {0.1f, 90},  {0.4f, 150}, {0.9f, 210},
                                   {1.6f, 270}, {2.5f, 330}, {3.6f, 390}, {4.9f, 450},
                                   {6.4f, 510}, {8.1f, 570}, {10, 600}};
    for (int time = 0; time < 2; ++time) { // the second time changes nothing
        profile.Discretise();
        ASSERT_EQ(profile.fPoints.size(), std::size(kSteps));
        for (size_t i = 0; i < std::size(kSteps); ++i) {
            EXPECT_NEAR(profile.fPoints[i].position, kSteps[i][0], 1e-4f);
            EXPECT_NEAR(profile.fPoints[i].feed, kSteps[i][1], 1e-2f);
        }
    }
}

TEST(PrinterFeed, MakesOneStepOfWhatWouldNeverEnd) {
    // A feed of 0 at both ends never covers the 10 units, so stepping would not end.
    QelPrinterCodeFeedProfile still = MakeProfile(0, 10, 0);
    still.Discretise();
    EXPECT_EQ(still.fPoints.size(), 1u);

    QelPrinterCodeFeedProfile timeless = MakeProfile(60, 10, 600);
    timeless.fTimeStep = 0;
    timeless.Discretise();
    EXPECT_EQ(timeless.fPoints.size(), 2u);
}

// Notes which function each command reaches.
class Notebook : public QelPrinterCodeTraverser {
public:
    using QelPrinterCodeTraverser::Visit;
    bool Begin() override { return Note('('); }
    bool End() override { return Note(')'); }
    bool Visit(const QelPrinterCodeSetOriginCommand&) override { return Note('o'); }
    bool Visit(const QelPrinterCodeMoveSequenceCommandFDM&) override { return Note('s'); }
    bool Visit(const QelPrinterCodeCommand&) override { return Note('?'); }

    std::string text;

private:
    bool Note(char sign) {
        text += sign;
        return false; // which stops nobody
    }
};

TEST(PrinterCode, ShowsEachCommandToTheFunctionOfItsOwnClass) {
    QelPrinterCode code;
    Notebook notebook;
    EXPECT_TRUE(code.Traverse(notebook));
    EXPECT_EQ(notebook.text, "()");

    code.AddCommand(std::make_unique<QelPrinterCodeSetOriginCommand>());
    code.AddCommand(std::make_unique<QelPrinterCodeSetOriginCommandFDM>(0.0, 1));
    code.AddCommand(std::make_unique<QelPrinterCodeHomingMoveCommand>());
    EXPECT_EQ(code.InsertCommand(0, std::make_unique<QelPrinterCodeMoveSequenceCommandFDM>(0)), 0);
    notebook.text.clear();
    code.Traverse(notebook);
    EXPECT_EQ(notebook.text, "(so\?\?)");
}

TEST(PrinterCode, MeasuresAndMovesASequence) {
    QelPrinterCodeMoveSequenceCommandFDM move(0);
    move.AddPoint({0, 0, 0});
    EXPECT_EQ(move.GetLength(), 0);
    move.AddPoint({3, 4, 0});
    move.AddPoint({3, 4, 12});
    // The segments add up: 5 for the 3-4-5 triangle, then 12 straight up.
    EXPECT_EQ(move.GetLength(), 17);

    const std::unique_ptr<QelPrinterCodeCommand> copy(move.Clone());
    move.fOffset = {0, 0, 1};
    move.Translate(QelVector2{10, 20});
    QelVector3 end;
    // Offset and translation both count: x is 3 + 10, z is 12 + 1. The earlier copy keeps its own
    // points.
    EXPECT_EQ(move.GetEndPoint(end).x, 13);
    EXPECT_EQ(end.z, 13);
    EXPECT_EQ(dynamic_cast<QelPrinterCodeMoveSequenceCommandFDM&>(*copy).fPoints[2].x, 3);
}

} // namespace
