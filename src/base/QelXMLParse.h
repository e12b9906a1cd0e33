#pragma once

#include <tinyxml.h>

// Parses XML text that comes from a file or from the host. False for bad text, and for elements
// nested deeper than a file of ours ever needs: the parser calls itself for each level and would
// run out of stack.
bool QelXMLParse(const char* text, TiXmlDocument* document);
