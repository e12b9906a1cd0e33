#pragma once

// Shows the about box until the user closes it. Needs no engine and no record, only the dialog
// library. Without a layout nothing is shown.
void DoAbout();
