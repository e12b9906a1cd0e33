// The points for levelling the platform: rivets (the screws to turn) and checkpoints (where to
// measure the height), as fractions of the platform.
#include "base/QelAssert.h"
#include "scene/print/QelPrintFields.h"
#include "scene/print/QelPrinterProfileElements.h"

namespace {

// What the readers throw.
constexpr int kBadRivet = 1;
constexpr int kNoRivets = 2;
constexpr int kBadElement = 3;

constexpr int32_t kAllRivets = 100; // as the control rivet of a checkpoint

// Makes the lists strict: a comment or text between the entries is a node but not an element, so
// it ends the reading with an exception.
const TiXmlElement& ElementOrThrow(const TiXmlNode& node) {
    const TiXmlElement* element = node.ToElement();
    QEL_ASSERT(element, "There is no XML element");
    if (!element) throw kBadElement;
    return *element;
}

// A missing attribute or one that isn't a number leaves -1, which is no valid rivet index.
int32_t Index(const TiXmlElement& element, const char* name) {
    int value = -1;
    element.QueryIntAttribute(name, &value);
    return value;
}

// NaN fails both comparisons and so is no fraction.
bool IsFraction(double value) { return value >= 0 && value <= 1; }

void ReadRivets(const TiXmlElement& list, QelPrintPlateLeveling* leveling) {
    for (const TiXmlNode* node = list.FirstChild(); node; node = node->NextSibling()) {
        const TiXmlElement& element = ElementOrThrow(*node);
        const double x = QelXMLRealAttribute(element, "X");
        const double y = QelXMLRealAttribute(element, "Y");
        const bool isOnPlatform = IsFraction(x) && y >= 0;
        QEL_ASSERT(isOnPlatform, "Bad Screw Coordinate Values");
        if (!isOnPlatform) throw kBadRivet;

        // A full list doesn't end the loop: further rivets are still checked, so a bad one throws
        // even if it would have been dropped.
        const bool hasRoom = leveling->rivetCount < kQelPrintMaxRivets;
        QEL_ASSERT(hasRoom, "Too many screws specified");
        if (!hasRoom) continue;
        leveling->Rivets[leveling->rivetCount++] = {static_cast<float>(x), static_cast<float>(y),
                                                    0};
    }
    // Every valid rivet is stored while there is room and a bad one throws, so this is reached
    // with a count of 0 only if the list has no entries.
    if (leveling->rivetCount == 0) throw kNoRivets;
}

// Compares squared distances, which gives the same order without a square root. For a checkpoint
// at 0.5, 0.5, a rivet at 0, 0 has 0.5 and one at 1, 0.4 has 0.26, so the second wins. On a tie
// the earlier rivet stays.
int32_t NearestRivet(const QelPrintPlateLeveling& leveling, float x, float y) {
    // As a squared distance this is a reach of 10; a checkpoint with no rivet closer than that
    // throws.
    float nearest = 100;
    int32_t index = -1;
    for (int32_t i = 0; i < leveling.rivetCount; ++i) {
        const float dx = leveling.Rivets[i].x - x;
        const float dy = leveling.Rivets[i].y - y;
        const float distance = dx * dx + dy * dy;
        if (distance < nearest) {
            nearest = distance;
            index = i;
        }
    }
    QEL_ASSERT(index >= 0, "The checkpoint has no rivet nearby");
    if (index < 0) throw kBadElement;
    return index;
}

void ReadCheckpoints(const TiXmlElement& list, QelPrintPlateLeveling* leveling) {
    for (const TiXmlNode* node = list.FirstChild(); node; node = node->NextSibling()) {
        const TiXmlElement& element = ElementOrThrow(*node);
        const double x = QelXMLRealAttribute(element, "X");
        const double y = QelXMLRealAttribute(element, "Y");
        const bool isOnPlatform = IsFraction(x) && y >= 0;
        QEL_ASSERT(isOnPlatform, "Bad Checkpoint Values, skipping checkpoint");
        // A bad checkpoint is only left out, whereas a bad rivet ends the reading.
        if (!isOnPlatform) continue;
        const bool hasRoom = leveling->checkpointCount < kQelPrintMaxCheckpoints;
        QEL_ASSERT(hasRoom, "Too many checkpoints specified");
        if (!hasRoom) continue;

        QelPrintCheckpoint checkpoint = {static_cast<float>(x), static_cast<float>(y), 0, 0, 0};
        checkpoint.controlRivet = Index(element, "ControlRivet");
        checkpoint.displayPointIndex = Index(element, "DisplayPointIndex");
        // With three rivets, the indexes 0 to 2 are kept, and so is 100 for all rivets. A 7, or
        // the -1 of a missing attribute, is replaced by the nearest rivet.
        const bool isRivet =
            checkpoint.controlRivet >= 0 && checkpoint.controlRivet < leveling->rivetCount;
        if (!isRivet && checkpoint.controlRivet != kAllRivets)
            checkpoint.controlRivet = NearestRivet(*leveling, checkpoint.x, checkpoint.y);
        leveling->Checkpoints[leveling->checkpointCount++] = checkpoint;
    }
}

// Gives each rivet a checkpoint at its own position that carries the rivet's index. It is called
// with no checkpoints stored and doesn't test for room, so the array has to hold at least
// kQelPrintMaxRivets of them.
void PutCheckpointsOnRivets(QelPrintPlateLeveling* leveling) {
    for (int32_t i = 0; i < leveling->rivetCount; ++i) {
        const QelPrintRivet& rivet = leveling->Rivets[i];
        leveling->Checkpoints[leveling->checkpointCount++] = {rivet.x, rivet.y, 0, i, 0};
    }
}

void ReadHomePosition(const TiXmlElement& parent, QelPrintPlateLeveling* leveling) {
    leveling->NormalizedHomePosition = {1, 1, 0};
    const TiXmlElement* home = parent.FirstChildElement("NormalizedHomePosition");
    if (!home) return;
    const double x = QelXMLRealAttribute(*home, "X");
    const double y = QelXMLRealAttribute(*home, "Y");
    const double z = QelXMLRealAttribute(*home, "Z");
    // The position is taken as a whole or not at all: one bad coordinate keeps the default 1, 1, 0
    // and leaves the display point index as it was reset.
    if (!IsFraction(x) || !(y >= 0) || !IsFraction(z)) return;
    leveling->NormalizedHomePosition = {static_cast<float>(x), static_cast<float>(y),
                                        static_cast<float>(z)};
    leveling->homeDisplayPointIndex = Index(*home, "DisplayPointIndex");
}

} // namespace

void QelReadPrintPlateLeveling(QelPrintPlateLeveling* leveling, const TiXmlElement* element) {
    *leveling = {};
    const TiXmlElement* rivets = element ? element->FirstChildElement("Rivets") : nullptr;
    if (!rivets) return;
    // The rivets must come first, because the checkpoints are checked against their count and
    // positions. An exception leaves the block partly filled.
    ReadRivets(*rivets, leveling);

    const TiXmlElement* checkpoints = element->FirstChildElement("Checkpoints");
    // The list has to exist but may be empty, which puts a checkpoint on each rivet.
    if (!checkpoints) throw kBadElement;
    ReadCheckpoints(*checkpoints, leveling);
    if (leveling->checkpointCount == 0) PutCheckpointsOnRivets(leveling);
    ReadHomePosition(*element, leveling);
}
