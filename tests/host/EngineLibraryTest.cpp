#include "host/editor/EngineLibrary.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <link.h>
#include <regex.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

#include "host/editor/Editor.h"
#include "records/QelPluginSelector.h"

namespace {

// Each name on a line of its own.
std::string ListExports() {
    const std::string command = "nm --dynamic --defined-only --demangle --format=just-symbols '" +
                                EngineLibrary::DefaultPath() + "'";
    FILE* output = popen(command.c_str(), "r");
    std::string names = "\n";
    char part[4096];
    while (const size_t size = fread(part, 1, sizeof part, output))
        names.append(part, size);
    EXPECT_EQ(pclose(output), 0);
    return names;
}

TEST(EngineLibrary, ExportsItsInterfacesAndNothingElse) {
    std::string names = ListExports();
    for (const char* needed :
         {"PluginMain\n", "ZYN::GlobalLog()", "ZYN::CreateStreamLogPrinter(", "ZYN::Asset::mType\n",
          "ZYN::Camera::mType\n", "ZYN::Camera::type_t::getName()",
          "ZYN::Volume::type_t::getName()", "ZYN::Asset::getName()", "ZYN::AssetType::operator==(",
          "ZYN::AssetType::operator!=(", "ZYN::AssetFactory::create(",
          "ZYN::AssetFactory::createOfType(", "ZYN::AssetFactory::findType(",
          "ZYN::AssetFactory::registerType(", "ZYN::AssetFactory::unRegisterType("})
        EXPECT_NE(names.find(std::string("\n") + needed), names.npos) << needed;

    regex_t allowed;
    const char pattern[] =
        "^(PluginMain|PluginResource_\\w+"
        "|ZYN::AssetFactory::(create|createOfType|findType|registerType|unRegisterType)\\(.*"
        "|ZYN::operator<<\\(std::ostream&, ZYN::AssetFactory const&\\)"
        "|ZYN::(\\w+::type_t|Asset|AssetType)::getName\\(\\) const|ZYN::\\w+::mType"
        "|ZYN::AssetType::operator[!=]=\\(.*"
        "|ZYN::(GlobalLog|CreateStreamLogPrinter)\\(.*|ZYN::\\w+Camera::set\\(float.*)$";
    ASSERT_EQ(regcomp(&allowed, pattern, REG_EXTENDED | REG_NOSUB), 0);
    for (size_t start = 1, end; (end = names.find('\n', start)) != names.npos; start = end + 1) {
        const std::string name = names.substr(start, end - start);
        EXPECT_EQ(regexec(&allowed, name.c_str(), 0, nullptr, 0), 0) << name;
    }
    regfree(&allowed);
}

TEST(EngineLibrary, CarriesItsResources) {
    const EngineLibrary library;
    for (const char* name : {"PIPL_16000", "AETE_128", "EXVW_16000", "_Z3KF_1", "VERSION_1"}) {
        void* data = library.Find((std::string("PluginResource_") + name).c_str());
        ASSERT_TRUE(data) << name;
        Dl_info where;
        ElfW(Sym) * symbol;
        ASSERT_TRUE(dladdr1(data, &where, reinterpret_cast<void**>(&symbol), RTLD_DL_SYMENT));
        EXPECT_GT(symbol->st_size, 2u) << name;
    }
    const char entry[] = "PluginMain";
    EXPECT_TRUE(memmem(library.Find("PluginResource_PIPL_16000"), 534, entry, sizeof entry));
}

TEST(EngineLibrary, LeavesTheProcessWhenUnloaded) {
    {
        const EngineLibrary library;
        Editor editor(library, 8, 8);
        editor.Send(kSelectorStampVersion);
        editor.Send(kSelectorRender);
    }
    EXPECT_FALSE(dlopen(EngineLibrary::DefaultPath().c_str(), RTLD_NOW | RTLD_NOLOAD));
}

// The graphics driver has threads that nobody else can end.
TEST(EngineLibrary, LeavesNoMoreThreadsWithEachLoading) {
    const auto countThreads = [] {
        const std::filesystem::directory_iterator threads("/proc/self/task");
        return std::distance(begin(threads), end(threads));
    };
    std::vector<ptrdiff_t> counts;
    for (int i = 0; i < 3; ++i) {
        {
            const EngineLibrary library;
            Editor editor(library, 8, 8);
            editor.Send(kSelectorStampVersion);
            editor.Send(kSelectorRender);
        }
        counts.push_back(countThreads());
    }
    EXPECT_EQ(counts[2], counts[0]);
}

TEST(EngineLibrary, AnswersOnceTheRecordIsStamped) {
    const EngineLibrary library;
    Editor editor(library, 8, 8);
    EXPECT_EQ(editor.Send(kSelectorSetStatusFlag), std::nullopt);
    EXPECT_EQ(editor.Send(kSelectorStampVersion), kResultNoError);
    EXPECT_EQ(editor.Send(kSelectorSetStatusFlag), kResultNoError);
}

} // namespace
