#pragma once

#include <tinyxml.h>

// Parses XML from a file or from the host. False for malformed text and for excessive nesting: the
// parser is recursive and would run out of stack.
bool QelXMLParse(const char* text, TiXmlDocument* document);
