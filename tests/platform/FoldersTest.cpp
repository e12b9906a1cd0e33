/*
 * Looks up the documents folder under a temporary home, with a new user-dirs.dirs for each case,
 * and the folder of the running test. Without an entry, or with a relative one, the result is
 * Documents in the home folder. Results end with a slash.
 */
#include "platform/QelFolders.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

TEST(DocumentsFolder, IsTheOneThatTheDesktopNames) {
    // mkdtemp replaces the X characters in place, so home then holds the real path.
    std::string home = (fs::temp_directory_path() / "quillmereXXXXXX").string();
    ASSERT_TRUE(mkdtemp(home.data()));
    setenv("HOME", home.c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    const auto configure = [&](const std::string& line) {
        // Each call overwrites the file. The commented entry and the music folder must both be
        // passed over.
        std::ofstream(home + "/user-dirs.dirs")
            << "# XDG_DOCUMENTS_DIR=\"/comment\"\nXDG_MUSIC_DIR=\"$HOME/Music\"\n"
            << line << "\n";
    };

    EXPECT_EQ(QelFindDocumentsFolder(), home + "/Documents/");
    EXPECT_TRUE(fs::is_directory(home + "/Documents"));
    configure("XDG_DOCUMENTS_DIR=\"$HOME/My \\\"Texts\\\"\"");
    EXPECT_EQ(QelFindDocumentsFolder(), home + "/My \"Texts\"/");
    configure("XDG_DOCUMENTS_DIR=\"" + home + "/absolute\"");
    EXPECT_EQ(QelFindDocumentsFolder(), home + "/absolute/");
    configure("XDG_DOCUMENTS_DIR=\"relative\"");
    EXPECT_EQ(QelFindDocumentsFolder(), home + "/Documents/");
    fs::remove_all(home);
}

TEST(ExecutableFolder, HoldsThisTest) {
    EXPECT_TRUE(fs::exists(QelFindExecutableFolder() + "test_platform"));
}

} // namespace
