// The host's texts that a record carries along.
#pragma once

#include "records/engine/QelExtensionBlock.h"

// Releases the block with its texts; null is fine. The caller clears its pointer.
void QelFreeExtensionBlock(QelExtensionBlock* block);

// A deep copy; empty texts become null. Null stays null. Throws qel_exception without memory.
QelExtensionBlock* QelCopyExtensionBlock(const QelExtensionBlock* block);
