// The two system folders that the engine knows. Both end in a separator; an empty text means that
// there is no such folder.
#pragma once

#include <string>

// The folder of the running executable: the host's, not this library's.
std::string QelFindExecutableFolder();

// The user's documents folder, created if it is missing.
std::string QelFindDocumentsFolder();
