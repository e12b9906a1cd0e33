#pragma once

#include <optional>

#include "platform/cg/QelCgProfiles.h"

// What Cg programs are compiled for, given the newest that the card runs. None: it is too old.
std::optional<QelCgProfiles> QelChooseCgProfiles(const QelCgProfiles& latest);
