#pragma once

#include <string>

struct QelRect;

// Writes into the log what a node has drawn into the framebuffer that is bound: where, and the mean
// of each channel from 0 to 1. Does nothing unless the host program's folder asks for it.
void QelLogNodePicture(const std::string& node, const QelRect& place);
