/*
 * Runs text dialogs against a pseudo terminal that stands in for the standard input and output. A
 * test types the keys in advance, lets the dialog run to its end and then reads what was shown.
 * Other tests cover the layout reader, the lookup of dialog templates in plug-in resources, and
 * whether a process may use the terminal at all.
 */
#include "platform/QelDialogs.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <string>

#include "platform/QelDialogLayout.h"
#include "platform/QelTerminal.h"

namespace {

// A terminal window of 80 x 24 characters in place of the standard input and output.
class Window {
public:
    Window() {
        // The order is rows, then columns.
        const winsize size{24, 80, 0, 0};
        EXPECT_EQ(openpty(&fUser, &fProgram, nullptr, nullptr, &size), 0);
        for (int i = 0; i < 2; i++) {
            // The old descriptors are kept, because the destructor must put them back for the rest
            // of the test program.
            fOld[i] = dup(i);
            dup2(fProgram, i);
        }
    }
    ~Window() {
        for (int i = 0; i < 2; i++) {
            dup2(fOld[i], i);
            close(fOld[i]);
        }
        close(fProgram);
        close(fUser);
    }
    // The keys wait in the terminal's buffer, so they can be written before anything reads them.
    void Type(const std::string& keys) {
        EXPECT_EQ(write(fUser, keys.data(), keys.size()), ssize_t(keys.size()));
    }
    // All that was shown until the program gave the screen back. It arrives bit by bit.
    std::string Screen() const {
        std::string text;
        char part[256];
        // The sequence that leaves the alternate screen marks the end. Without it the next read
        // would wait for output that never comes.
        while (text.find("\x1b[?1049l") == text.npos) {
            const ssize_t size = read(fUser, part, sizeof part);
            if (size <= 0) break;
            text.append(part, size_t(size));
        }
        return text;
    }
    termios Settings() const {
        termios settings{};
        tcgetattr(fProgram, &settings);
        return settings;
    }

private:
    int fUser, fProgram, fOld[2];
};

std::vector<QelDialogMessage> gMessages;

bool CloseOnClick(QelDialog* dialog, QelDialogMessage message) {
    gMessages.push_back(message);
    if (message == QelDialogMessage::kInit) CenterWindow(dialog);
    if (message == QelDialogMessage::kMouseDown) EndDialog(dialog);
    return true;
}

TEST(Dialogs, AreCenteredAndTakeClicksInsideThem) {
    gMessages.clear();
    std::string screen;
    tcflag_t settings[2];
    {
        // The window goes before the checks below, so that their messages reach the real output.
        Window window;
        settings[0] = window.Settings().c_lflag;
        // Two lines of four characters, centered in 80 x 24, cover columns 39 to 42 and rows 12 to
        // 13, counted from 1. The events are a press left of them, one above them, a release (the
        // small m) inside, and a press on the last column. Only this last one may arrive as
        // kMouseDown.
        window.Type("\x1b[<0;38;12M\x1b[<0;40;11M\x1b[<0;40;12m\x1b[<0;42;12M");
        QelRunDialog({"abcd", "efgh"}, CloseOnClick);
        screen = window.Screen();
        settings[1] = window.Settings().c_lflag;
    }
    using enum QelDialogMessage;
    EXPECT_EQ(gMessages, (std::vector{kInit, kOther, kOther, kOther, kMouseDown}));
    EXPECT_NE(screen.find("\x1b[12;39Habcd\x1b[13;39Hefgh"), screen.npos) << screen;
    EXPECT_EQ(settings[0], settings[1]);
}

TEST(DialogLayout, NestsItemsAndTheirAttributes) {
    // Tabs part the tokens, and an attribute belongs to the innermost open group. The name's value
    // keeps its own colon, and only what follows the equals sign is displayed.
    const auto dialog = QelReadDialogLayout(
        "dialog\tname: $$$/Key=A: b\t{\tgroup\t{\tstatic_text\tslot: 0\t}\tstatic_text\t}");
    ASSERT_TRUE(dialog);
    EXPECT_EQ(QelDisplayedText(dialog->Attribute("name")), "A: b");
    ASSERT_EQ(dialog->children.size(), 2u);
    EXPECT_EQ(dialog->children[0].children.at(0).Attribute("slot"), "0");
    EXPECT_EQ(dialog->children[1].kind, "static_text");

    // In turn: nothing, an attribute without an item, a group without a kind, one never closed,
    // one never opened, and two roots.
    for (const char* text : {"", "a: b", "{\t}", "dialog\t{", "dialog\t}", "dialog\tdialog"})
        EXPECT_FALSE(QelReadDialogLayout(text)) << text;
}

TEST(Dialogs, HaveNoTemplateWithoutAReadableLayout) {
    const uint8_t broken[] = {0xFD, 0xFF, 'd', '\t', '{', 0};
    const uint8_t sound[] = {0xFD, 0xFF, 'd'}; // ends without a terminator
    const QelPluginResource resources[] = {
        {"EXVW", 1, broken}, {"EXVW", 2, sound}, {"PIPL", 3, sound}};
    const Window window;
    int suite;
    // Even the sound layout gives no template before the suite is initialized. Afterwards 1 still
    // fails for its unclosed group, and 3 for its resource type.
    EXPECT_FALSE(PIDMWinExpressDialog(resources, 2));
    ASSERT_EQ(InitializePIExpressDialogs(&suite), 0);
    EXPECT_FALSE(PIDMWinExpressDialog(resources, 1));
    EXPECT_TRUE(PIDMWinExpressDialog(resources, 2));
    EXPECT_FALSE(PIDMWinExpressDialog(resources, 3));
    DeinitializePIExpressDialogs(&suite);
}

// Exit codes tell what a process of each kind found, for one terminal serves one group at a time.
TEST(Terminal, IsOnlyForTheProgramInFront) {
    const auto wait = [](pid_t process) {
        int status = 0;
        waitpid(process, &status, 0);
        // A process that a signal ended gives -1, which matches neither answer.
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    };
    int window;
    const pid_t front = forkpty(&window, nullptr, nullptr, nullptr);
    if (front == 0) {
        const pid_t behind = fork();
        if (behind == 0) {
            // In a group of its own, the process is no longer in the terminal's foreground group.
            setpgid(0, 0);
            _exit(QelTerminal::IsAvailable());
        }
        _exit(wait(behind) == 0 && QelTerminal::IsAvailable());
    }
    EXPECT_EQ(wait(front), 1);
    close(window);
}

} // namespace
