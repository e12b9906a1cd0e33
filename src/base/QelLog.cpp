#include "base/QelLog.h"

constinit QelLogFunction QelLogPrint = QelLogNoOp;
constinit QelLogFunction QelXMLLogPrint = QelLogNoOp;
constinit QelLogFunction QelMemoryTracePrint = QelLogNoOp;

void QelLogNoOp(const char*, ...) {}
