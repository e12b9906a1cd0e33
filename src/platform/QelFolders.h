// The two folders of the system that the engine knows. Both end in a separator; an empty text
// means that there is no such folder.
#pragma once

#include <string>

// Where the executable of the running process lies: the host's folder, not this library's.
std::string QelFindExecutableFolder();

// The user's folder for documents. Makes it when it is missing.
std::string QelFindDocumentsFolder();
