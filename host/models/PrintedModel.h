// The model as a printer lays it down: threads of plastic, layer on layer.
#pragma once

#include <memory>
#include <vector>

#include "records/RenderRecord.h"

class QelPrinterCode;

class PrintedModel {
public:
    // `colors` are those of the model's materials.
    PrintedModel(const QelScene& model, const std::vector<QelVector3>& colors);
    ~PrintedModel();

    // Adds the print job to a record that is filled in for the model. Must outlive the record's
    // use.
    void ShowIn(RenderRecord* record) const;

private:
    std::unique_ptr<QelPrinterCode> fCode;
    const std::vector<QelVector3> fColors;
    double fMillimetres; // of a scene unit
};
