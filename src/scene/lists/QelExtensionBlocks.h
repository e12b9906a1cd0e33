// Text that the host attaches to a record.
#pragma once

#include "records/engine/QelExtensionBlock.h"

// Releases the block with its texts. May be null. The caller clears its pointer.
void QelFreeExtensionBlock(QelExtensionBlock* block);

// A deep copy, in which empty texts are null. Null gives null. Throws qel_exception without memory.
QelExtensionBlock* QelCopyExtensionBlock(const QelExtensionBlock* block);
