#pragma once

class Editor;

// Asks the engine for the picture that the record describes, as a person works with it, with smooth
// edges: OpenGL draws it twice as large, tile by tile, and it is shrunk. Pictures that hold numbers
// or several views, pixel by pixel, and drawn styles come as they are. Throws std::runtime_error
// when the engine doesn't answer.
void DrawSmoothPicture(Editor& editor);
