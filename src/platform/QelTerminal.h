// The process's terminal as a screen with a keyboard and a mouse. If input and output are
// redirected, the screen has no size and text is simply written.
#pragma once

#include <termios.h>

#include <string>
#include <vector>

struct QelTerminalEvent {
    enum Kind { kEnter, kEscape, kClick, kOther, kEndOfInput } kind;
    int column, row; // of a click, from 0
};

class QelTerminal {
public:
    // Whether the process can ask its user: it has input and output and isn't in the background.
    static bool IsAvailable();

    // Takes over the screen, and restores it at the end.
    QelTerminal();
    ~QelTerminal();
    QelTerminal(const QelTerminal&) = delete;
    QelTerminal& operator=(const QelTerminal&) = delete;

    int Columns() const { return fColumns; }
    int Rows() const { return fRows; }

    void Show(const std::vector<std::string>& lines, int column, int row);

    // Waits for the user. Don't call it again after the end of the input.
    QelTerminalEvent NextEvent();

private:
    bool fIsScreen;
    termios fPrevious{};
    int fColumns = 0;
    int fRows = 0;
};
