// The print job: what is printed, where, and with which materials.
#pragma once

#include "records/print/QelPrintMaterial.h"
#include "records/print/QelPrintSettings.h"

// The record at the 0-based position of a list; null past its end.
template <class Record>
Record* QelGetListItem(int index, Record* first) {
    while (first && index-- > 0)
        first = first->next;
    return first;
}

bool QelPrintJobIsEmpty(const char16_t* path, const QelPrintSettings& settings);

// Writes the job as an XML file. The result is inverted: FALSE means that the file was written,
// true that it wasn't, because there is no job, path or file name, or because writing failed. For
// clients.
bool QelWritePrintJob(const char16_t* path, const QelPrintSettings& settings, const char* fileName);
