// What a host reads from the library before it calls it: who the plug-in is, how it is entered, how
// scripts name it. An ELF file has no section for such resources, so each is exported data, named
// by its type and its id. The size of the symbol is the size of the resource.
#pragma once

#include <span>

#include "platform/QelDialogs.h"

constexpr int kAboutBoxResource = 16000;

std::span<const QelPluginResource> GetPluginResources();
