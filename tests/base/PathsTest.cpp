#include "base/QelPaths.h"

#include <gtest/gtest.h>

#include "tests/base/LogCapture.h"

namespace {

TEST(Paths, AreTakenApart) {
    EXPECT_STREQ(QelFindExtension("a.b.png"), ".png");
    EXPECT_STREQ(QelFindExtension("name"), "name");
    EXPECT_STREQ(QelFindExtension(".png"), ".png");
    EXPECT_EQ(QelFindExtension(""), nullptr);
    EXPECT_STREQ(QelFindFileName("C:\\maps/wood.png"), "wood.png");
    EXPECT_STREQ(QelFindFileName("wood.png"), "wood.png");

    char folder[8] = "same";
    EXPECT_EQ(QelGetFolderPart(folder, "name", sizeof folder), -1);
    EXPECT_EQ(QelGetFolderPart(folder, "\\name", sizeof folder), 0);
    EXPECT_STREQ(folder, "same");
    EXPECT_EQ(QelGetFolderPart(folder, "/a\\b/c", sizeof folder), 0);
    EXPECT_STREQ(folder, "/a\\b");
    QelAppendBackslash(folder);
    QelAppendBackslash(folder);
    EXPECT_STREQ(folder, "/a\\b/");
}

TEST(MarkerFiles, CountFromTheMomentTheyExist) {
    constexpr char kName[] = "qel_test_marker.txt";
    const std::string path = QelHostFolderFilePath(kName);
    char folder[kQelPathCapacity];
    QelGetHostFolder(folder);
    EXPECT_EQ(path, std::string(folder) + kName);

    EXPECT_FALSE(QelMagicFileExists(kName));
    EXPECT_EQ(QelReadIntFromHostFolderFile(kName), -1);
    EXPECT_TRUE(QelCreateHostFolderFile(kName));
    EXPECT_TRUE(QelMagicFileExists(kName));
    EXPECT_EQ(QelReadIntFromHostFolderFile(kName), 0);
    EXPECT_TRUE(QelAppendLineToHostFolderFile(kName, "42"));
    EXPECT_TRUE(QelAppendLineToHostFolderFile(kName, "43"));
    EXPECT_EQ(QelReadIntFromHostFolderFile(kName), 42);
    QelDeleteFileUTF8(path.c_str());
    EXPECT_FALSE(QelMagicFileExists(kName));
}

TEST(MarkerFiles, RefuseNamesLongerThanAPath) {
    const std::string name(kQelPathCapacity, 'x');
    EXPECT_FALSE(QelMagicFileExists(name.c_str()));
    EXPECT_FALSE(QelCreateHostFolderFile(name.c_str()));
    EXPECT_EQ(QelReadIntFromHostFolderFile(name.c_str()), -1);
}

// Static initialisers of other files may ask before anything here has been set up.
const bool gFoundAtStart = QelMagicFileExists("no such marker");
TEST(MarkerFiles, CanBeTestedWhileTheLibraryLoads) { EXPECT_FALSE(gFoundAtStart); }

TEST(DocumentsFolder, HoldsDumpsAndRunningMarkers) {
    const TemporaryHome home;
    char path[kQelPathCapacity];
    QelDocumentsFilePath(path, "dump.txt", sizeof path);
    EXPECT_EQ(path, home.Path() + "/Documents/dump.txt");

    EXPECT_FALSE(QelRunningMarker("job", kQelMarkerTest));
    EXPECT_TRUE(QelRunningMarker("job", kQelMarkerCreate));
    EXPECT_FALSE(QelRunningMarker("job", kQelMarkerCreate));
    EXPECT_TRUE(QelRunningMarker("job", kQelMarkerTest));
    EXPECT_EQ(ReadFile(home.Path() + "/Documents/job.running"), "Running!\r\n");
    EXPECT_TRUE(QelRunningMarker("job", kQelMarkerRemove));
    EXPECT_TRUE(QelRunningMarker("job", kQelMarkerRemove));
    EXPECT_FALSE(QelRunningMarker("job", kQelMarkerTest));
}

} // namespace
