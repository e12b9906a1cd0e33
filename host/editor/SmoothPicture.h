#pragma once

class Editor;

// Has OpenGL draw the record's picture with smooth edges: twice as large, tile by tile, then scaled
// down. Pictures whose pixels are numbers or belong to several views, and drawn styles, are drawn
// in their own size. Throws std::runtime_error when the engine doesn't answer.
void DrawSmoothPicture(Editor& editor);
