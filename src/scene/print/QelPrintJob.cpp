#include "scene/print/QelPrintJob.h"

#include <tinyxml.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "base/QelUnicode.h"
#include "base/QelXMLValues.h"

namespace {

// The combined needs of the model's colours.
struct ColorsInUse {
    int count = 0;
    std::string materials; // names and nozzles are separated by commas
    std::string nozzles;
    bool needRaft = false;
    bool needSupports = false;
};

// The host's texts may fill their field without a terminator.
template <size_t N>
std::string TextOf(const char (&field)[N]) {
    return {field, strnlen(field, N)};
}

ColorsInUse CollectColors(const QelPrintSettings& settings) {
    constexpr int kUnused = -1;
    ColorsInUse colors;
    for (int color = 0; color < kQelPrintColors; ++color) {
        const int32_t index = settings.selectedMaterials[color];
        if (index == kUnused) continue;
        if (colors.count++ > 0) {
            colors.materials += ',';
            colors.nozzles += ',';
        }
        colors.nozzles += std::to_string(settings.nozzlePerColor[color]);
        const QelPrintMaterial* material =
            index >= 0 ? QelGetListItem(index, settings.Materials) : nullptr;
        if (!material) continue;
        colors.materials += TextOf(material->name);
        colors.needRaft |= material->NeedsRaft != 0;
        colors.needSupports |= material->NeedsSupports != 0;
    }
    return colors;
}

TiXmlElement* AddElement(TiXmlElement* parent, const char* name) {
    return parent->LinkEndChild(new TiXmlElement(name))->ToElement();
}

TiXmlElement* AddValue(TiXmlElement* parent, const char* name, int value) {
    TiXmlElement* element = AddElement(parent, name);
    element->SetAttribute("value", value);
    return element;
}

void AddText(TiXmlElement* element, const std::string& text) {
    element->LinkEndChild(new TiXmlText(text));
}

void BuildDocument(const QelPrintSettings& s, const char* fileName, TiXmlDocument* document) {
    document->LinkEndChild(new TiXmlDeclaration("1.0", "", ""));
    TiXmlElement* job = document->LinkEndChild(new TiXmlElement("PrintJob"))->ToElement();
    AddValue(job, "Version", 1);
    job->LinkEndChild(new TiXmlComment(" 3D Printed by Quillmere KT "));
    AddElement(job, "PrintTo")->SetAttribute("value", TextOf(s.PrintTo));
    AddElement(job, "Printer")->SetAttribute("value", TextOf(s.Printer));
    AddValue(job, "ScaffoldingNozzle", s.ScaffoldingNozzle);
    AddValue(job, "RaftNozzle", s.RaftNozzle);

    const ColorsInUse colors = CollectColors(s);
    AddText(AddValue(job, "SelectedMaterials", colors.count), colors.materials);
    const bool structures = s.scaffoldingAndRaftEnabled;
    AddValue(job, "Scaffolding", colors.needSupports && structures && s.scaffoldingEnabled);
    AddValue(job, "Raft", colors.needRaft && structures && s.raftEnabled);
    AddValue(job, "HeatedPlate", s.HeatedPlatformSupported && s.heatedPlateEnabled);
    AddValue(job, "Multitone", s.Multitone != 0);
    AddValue(job, "UseBumpMaps", s.reliefMapsEnabled && s.bumpMapsEnabled);
    AddValue(job, "UseNormalMaps", s.reliefMapsEnabled && s.normalMapsEnabled);
    QelXMLWriteFloat(s.OpacityThreshold, "OpacityThreshold", job);
    AddText(AddValue(job, "SelectedNozzlePerColor", colors.count), colors.nozzles);
    AddText(AddElement(job, "FileName"), fileName);
    QelXMLWriteFloat(s.ShellThickness, "ShellThickness", job);
    AddValue(job, "CreateShell", s.CreateShell != 0);
}

std::string ToUTF8(const char16_t* text) {
    constexpr size_t kMostBytesPerUnit = 3;
    std::string narrow(QelWideLength(text) * kMostBytesPerUnit + 1, '\0');
    QelWideToNarrow(narrow.data(), narrow.size(), text);
    narrow.resize(strlen(narrow.c_str()));
    return narrow;
}

} // namespace

bool QelPrintJobIsEmpty(const char16_t* path, const QelPrintSettings& settings) {
    return !path || settings.Printer[0] == '\0';
}

bool QelWritePrintJob(const char16_t* path, const QelPrintSettings& settings,
                      const char* fileName) {
    constexpr bool kNotWritten = true;
    if (QelPrintJobIsEmpty(path, settings) || !fileName) return kNotWritten;
    FILE* file = fopen(ToUTF8(path).c_str(), "wb");
    if (!file) return kNotWritten;

    TiXmlDocument document;
    BuildDocument(settings, fileName, &document);
    TiXmlPrinter printer;
    document.Accept(&printer);
    // A full disk may only show up when the file is closed. A partial file is kept, since the path
    // may name a device.
    const bool isWritten = fwrite(printer.CStr(), 1, printer.Size(), file) == printer.Size();
    const bool isClosed = fclose(file) == 0;
    return isWritten && isClosed ? !kNotWritten : kNotWritten;
}
