#include "platform/QelTerminal.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

namespace {

// Switches to the alternate screen, hides the cursor and reports clicks as text.
constexpr char kTakeScreen[] = "\x1b[?1049h\x1b[?25l\x1b[?1000h\x1b[?1006h";
constexpr char kGiveScreenBack[] = "\x1b[?1006l\x1b[?1000l\x1b[?25h\x1b[?1049l";

void Write(const std::string& text) {
    size_t written = 0;
    while (written < text.size()) {
        const ssize_t count = write(STDOUT_FILENO, text.data() + written, text.size() - written);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return; // nobody is left to read it
        written += size_t(count);
    }
}

bool ReadByte(char* byte) {
    ssize_t count;
    do
        count = read(STDIN_FILENO, byte, 1);
    while (count < 0 && errno == EINTR);
    return count == 1;
}

// The rest of what a key or the mouse sends after an escape character. Empty for the Escape key
// itself.
std::string ReadSequence() {
    constexpr int kPatience = 50; // milliseconds
    std::string sequence;
    pollfd input{STDIN_FILENO, POLLIN, 0};
    char byte;
    while (poll(&input, 1, kPatience) > 0 && ReadByte(&byte)) {
        sequence += byte;
        if (sequence.size() > 1 && byte >= '@') break;
    }
    return sequence;
}

} // namespace

bool QelTerminal::IsAvailable() {
    if (fcntl(STDIN_FILENO, F_GETFD) == -1 || fcntl(STDOUT_FILENO, F_GETFD) == -1) return false;
    // A background process that reads from its terminal is stopped.
    const pid_t inFront = tcgetpgrp(STDIN_FILENO);
    return inFront == -1 || inFront == getpgrp();
}

QelTerminal::QelTerminal() {
    fIsScreen = isatty(STDOUT_FILENO) && tcgetattr(STDIN_FILENO, &fPrevious) == 0;
    if (!fIsScreen) return;
    winsize size{};
    if (ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0) {
        fColumns = size.ws_col;
        fRows = size.ws_row;
    }
    termios keyByKey = fPrevious;
    keyByKey.c_lflag &= ~tcflag_t(ICANON | ECHO | ISIG);
    tcsetattr(STDIN_FILENO, TCSADRAIN, &keyByKey);
    Write(kTakeScreen);
}

QelTerminal::~QelTerminal() {
    if (!fIsScreen) return;
    Write(kGiveScreenBack);
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &fPrevious);
}

void QelTerminal::Show(const std::vector<std::string>& lines, int column, int row) {
    for (const std::string& line : lines) {
        row++;
        if (fIsScreen)
            Write("\x1b[" + std::to_string(row) + ";" + std::to_string(column + 1) + "H" + line);
        else
            Write(line + "\n");
    }
}

QelTerminalEvent QelTerminal::NextEvent() {
    constexpr char kEscapeCharacter = 27;
    constexpr char kInterrupt = 3; // Ctrl-C, which sends no signal while a dialog is open
    char byte;
    if (!ReadByte(&byte)) return {QelTerminalEvent::kEndOfInput, 0, 0};
    if (byte == '\r' || byte == '\n') return {QelTerminalEvent::kEnter, 0, 0};
    if (byte == kInterrupt) return {QelTerminalEvent::kEscape, 0, 0};
    if (byte != kEscapeCharacter) return {QelTerminalEvent::kOther, 0, 0};

    const std::string sequence = ReadSequence();
    if (sequence.empty()) return {QelTerminalEvent::kEscape, 0, 0};
    int column, row;
    char pressed;
    if (std::sscanf(sequence.c_str(), "[<0;%d;%d%c", &column, &row, &pressed) == 3 &&
        pressed == 'M')
        return {QelTerminalEvent::kClick, column - 1, row - 1};
    return {QelTerminalEvent::kOther, 0, 0};
}
