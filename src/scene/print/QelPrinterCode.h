// A print job for a fused-deposition printer: its settings and commands. The host builds it and
// attaches it to a mesh (QelMesh::printerCode).
//
// Host and engine call each other's objects, so the order of fields and virtual functions is part
// of the interface. Only the host uses fields named fHost...
#pragma once

#include <cstdint>
#include <memory>
#include <new>
#include <vector>

#include "records/QelTypes.h"
#include "records/print/QelPrintSettings.h"
#include "scene/print/QelPrinterFeed.h"

class QelPrinterCodeTraverser;

class QelPrinterCodeCommand {
public:
    virtual ~QelPrinterCodeCommand() = default;

    // Calls the traverser's Visit() for the command's own class.
    virtual bool Accept(QelPrinterCodeTraverser& traverser) const;

    // The caller owns the copy; null without memory.
    virtual QelPrinterCodeCommand* Clone() const;
};

// Implements Accept() and Clone() for a command class.
template <class Command, class Base = QelPrinterCodeCommand>
class QelPrinterCodeCommandOf : public Base {
public:
    using Base::Base;
    bool Accept(QelPrinterCodeTraverser& traverser) const override;
    QelPrinterCodeCommand* Clone() const override;
};

class QelPrinterCodeSetBuildVolumeCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeSetBuildVolumeCommand> {
public:
    int32_t fHostValues[6] = {};
};

class QelPrinterCodeCoolingFanSwitchCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeCoolingFanSwitchCommandFDM> {
public:
    bool fHostFlag = false;
    int32_t fHostValues[2] = {};
};

class QelPrinterCodeWaitForTemperatureCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeWaitForTemperatureCommandFDM> {
public:
    bool fHostFlags[2] = {true, true};
};

class QelPrinterCodeSetExtruderTemperatureCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeSetExtruderTemperatureCommandFDM> {
public:
    int32_t fHostValues[2] = {};
};

class QelPrinterCodeFilamentRetractionCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeFilamentRetractionCommandFDM> {
public:
    QelPrinterCodeFilamentRetractionCommandFDM(int32_t a, int32_t b) : fHostValues{a, b} {}
    int32_t fHostValues[2];
};

class QelPrinterCodeExtrudeFilamentCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeExtrudeFilamentCommandFDM> {
public:
    QelPrinterCodeExtrudeFilamentCommandFDM(int32_t a, double b, float c)
        : fHostInt(a), fHostDouble(b), fHostFloat(c) {}
    int32_t fHostInt;
    double fHostDouble;
    float fHostFloat;
};

class QelPrinterCodeSetExtrusionPerLengthCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeSetExtrusionPerLengthCommandFDM> {
public:
    QelPrinterCodeSetExtrusionPerLengthCommandFDM(int32_t a, double b)
        : fHostInt(a), fHostDouble(b) {}
    int32_t fHostInt;
    double fHostDouble;
};

class QelPrinterCodeHomingMoveCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeHomingMoveCommand> {
public:
    bool fHostFlags[4] = {false, false, false, true};
    float fHostFloat = 10;
};

class QelPrinterCodeSetOriginCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeSetOriginCommand> {
public:
    QelPrinterCodeSetOriginCommand() = default;
    QelPrinterCodeSetOriginCommand(const QelVector3& position, int32_t value, bool a, bool b,
                                   bool c)
        : fPosition(position), fHostFlags{a, b, c}, fHostInt(value) {}
    QelVector3 fPosition = {};
    bool fHostFlags[3] = {};
    int32_t fHostInt = 0;
};

class QelPrinterCodeSetOriginCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeSetOriginCommandFDM,
                                     QelPrinterCodeSetOriginCommand> {
public:
    QelPrinterCodeSetOriginCommandFDM(const QelVector3& position, int32_t value, bool a, bool b,
                                      bool c, double extrusion)
        : QelPrinterCodeCommandOf(position, value, a, b, c), fHostDouble(extrusion) {}
    QelPrinterCodeSetOriginCommandFDM(double extrusion, int32_t value)
        : QelPrinterCodeSetOriginCommandFDM({}, value, false, false, false, extrusion) {}
    double fHostDouble;
    bool fHostFlagFDM = true;
};

class QelPrinterCodeMoveToOriginCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeMoveToOriginCommand> {
public:
    QelPrinterCodeMoveToOriginCommand(bool a = true, bool b = true, bool c = true)
        : fHostFlags{a, b, c} {}
    bool fHostFlags[3];
};

class QelPrinterCodeAbsRelCoordinatesCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeAbsRelCoordinatesCommand> {
public:
    explicit QelPrinterCodeAbsRelCoordinatesCommand(bool flag = true) : fHostFlag(flag) {}
    bool fHostFlag;
};

class QelPrinterCodeSetMoveCoordinateUnitsCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeSetMoveCoordinateUnitsCommand> {
public:
    explicit QelPrinterCodeSetMoveCoordinateUnitsCommand(int32_t unit = 0) : fHostInt(unit) {}
    int32_t fHostInt;
};

// Movements of the print head, in the printer's space: millimetres, z up.
class QelPrinterCodeMoveCommandBase : public QelPrinterCodeCommand {
public:
    explicit QelPrinterCodeMoveCommandBase(int32_t tool) : fToolID(tool) {}
    QelPrinterCodeMoveCommandBase(float feed, int32_t tool) : fFeedProfile(feed), fToolID(tool) {}

    virtual void Translate(const QelVector2& way) = 0; // along x and y
    virtual void Translate(const QelVector3& way) = 0;
    virtual float GetFeed() const { return fFeedProfile.fFeed; }
    virtual bool IsFDM() const { return false; }
    virtual bool IsSequence() const { return false; }

    // Both return `out`. A sequence must have a point.
    virtual QelVector3& GetStartPoint(QelVector3& out) const = 0;
    virtual QelVector3& GetEndPoint(QelVector3& out) const = 0;

    virtual float GetLength() const { return 0; }
    virtual void ScaleFeeds(float factor) { fFeedProfile.Scale(factor); }

    QelVector3 fOffset = {};
    QelPrinterCodeFeedProfile fFeedProfile;
    int32_t fToolID;
};

// To one place.
class QelPrinterCodeMoveCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeMoveCommand, QelPrinterCodeMoveCommandBase> {
public:
    explicit QelPrinterCodeMoveCommand(int32_t tool) : QelPrinterCodeCommandOf(tool) {}

    void Translate(const QelVector2& way) override;
    void Translate(const QelVector3& way) override;
    QelVector3& GetStartPoint(QelVector3& out) const override;
    QelVector3& GetEndPoint(QelVector3& out) const override;

    QelVector3 fTarget = {};
    bool fHostFlags[3] = {true, true, true};
};

class QelPrinterCodeMoveCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeMoveCommandFDM, QelPrinterCodeMoveCommand> {
public:
    explicit QelPrinterCodeMoveCommandFDM(int32_t tool) : QelPrinterCodeCommandOf(tool) {}

    bool IsFDM() const override { return true; }
    float GetLength() const override; // of the filament

    double fStartValue = 0;
    double fEndValue = 0;
    int32_t fHostValues[2] = {};
};

// From point to point.
class QelPrinterCodeMoveSequenceCommand
    : public QelPrinterCodeCommandOf<QelPrinterCodeMoveSequenceCommand,
                                     QelPrinterCodeMoveCommandBase> {
public:
    explicit QelPrinterCodeMoveSequenceCommand(int32_t tool) : QelPrinterCodeCommandOf(tool) {}

    void Translate(const QelVector2& way) override;
    void Translate(const QelVector3& way) override;
    bool IsSequence() const override { return true; }
    QelVector3& GetStartPoint(QelVector3& out) const override;
    QelVector3& GetEndPoint(QelVector3& out) const override;
    float GetLength() const override;

    // Both return the new point's index.
    int AddPoint(const QelVector3& point) { return InsertPoint(int(fPoints.size()), point); }
    int InsertPoint(int index, const QelVector3& point);
    void ClearPoints() { fPoints.clear(); }

    std::vector<QelVector3> fPoints;
};

enum QelPrinterCodeMoveType : int32_t {
    kQelPrinterTravelMove = 2, // lays down nothing
};

class QelPrinterCodeMoveSequenceCommandFDM
    : public QelPrinterCodeCommandOf<QelPrinterCodeMoveSequenceCommandFDM,
                                     QelPrinterCodeMoveSequenceCommand> {
public:
    explicit QelPrinterCodeMoveSequenceCommandFDM(int32_t tool) : QelPrinterCodeCommandOf(tool) {}

    bool IsFDM() const override { return true; }

    // 1 to 3 use the materials in QelPrintSettings::toolMaterialIndices; any other value is the
    // model itself.
    int32_t fExtrusionKind = 0;
    int32_t fMoveType = 0; // QelPrinterCodeMoveType and others of the host
};

// Visits a printer code. A command whose class has no function in the derived traverser goes to the
// general Visit(), even if one of its base classes has one.
class QelPrinterCodeTraverser {
public:
    using Command = QelPrinterCodeCommand;

    virtual ~QelPrinterCodeTraverser() = default;
    virtual bool HostQuery() { return true; }
    virtual bool Begin() { return true; }
    virtual bool End() { return true; }

    // The functions named VisitHost... are for commands that only the host knows.
    virtual bool VisitHost4(const Command& command) { return Visit(command); }
    virtual bool VisitHost5(const Command& command) { return Visit(command); }
    virtual bool VisitHost6(const Command& command) { return Visit(command); }
    virtual bool VisitHost7(const Command& command) { return Visit(command); }
    virtual bool VisitHost8(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeCoolingFanSwitchCommandFDM& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeWaitForTemperatureCommandFDM& c) { return VisitAny(c); }
    virtual bool VisitHost11(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeSetExtruderTemperatureCommandFDM& c) {
        return VisitAny(c);
    }
    virtual bool VisitHost13(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeSetOriginCommandFDM& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeMoveSequenceCommandFDM& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeMoveCommandFDM& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeFilamentRetractionCommandFDM& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeExtrudeFilamentCommandFDM& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeSetExtrusionPerLengthCommandFDM& c) {
        return VisitAny(c);
    }
    virtual bool VisitHost20(const Command& command) { return Visit(command); }
    virtual bool VisitHost21(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeHomingMoveCommand& c) { return VisitAny(c); }
    virtual bool VisitHost23(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeSetOriginCommand& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeMoveToOriginCommand& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeAbsRelCoordinatesCommand& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeSetMoveCoordinateUnitsCommand& c) { return VisitAny(c); }
    virtual bool VisitHost28(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeMoveSequenceCommand& c) { return VisitAny(c); }
    virtual bool Visit(const QelPrinterCodeMoveCommand& c) { return VisitAny(c); }
    virtual bool VisitHost31(const Command& command) { return Visit(command); }
    virtual bool VisitHost32(const Command& command) { return Visit(command); }
    virtual bool VisitHost33(const Command& command) { return Visit(command); }
    virtual bool Visit(const QelPrinterCodeSetBuildVolumeCommand& c) { return VisitAny(c); }
    virtual bool VisitHost35(const Command& command) { return Visit(command); }
    virtual bool VisitHost36(const Command& command) { return Visit(command); }
    virtual bool VisitHost37(const Command& command) { return Visit(command); }
    virtual bool VisitHost38(const Command& command) { return Visit(command); }
    virtual bool VisitHost39(const Command& command) { return Visit(command); }
    virtual bool VisitHost40(const Command& command) { return Visit(command); }
    virtual bool VisitHost41(const Command& command) { return Visit(command); }
    virtual bool Visit(const Command&) { return false; }

private:
    bool VisitAny(const Command& command) { return Visit(command); }
};

class QelPrinterCode {
public:
    virtual ~QelPrinterCode() = default;

    // Both return the command's index.
    int AddCommand(std::unique_ptr<QelPrinterCodeCommand> command);
    int InsertCommand(int index, std::unique_ptr<QelPrinterCodeCommand> command);

    // Visits all commands, whatever the traverser returns.
    bool Traverse(QelPrinterCodeTraverser& traverser) const;

    QelPrintSettings fSettings; // those that the code was made with; its builder fills them in
    std::vector<std::unique_ptr<QelPrinterCodeCommand>> fCommands;
};

template <class Command, class Base>
bool QelPrinterCodeCommandOf<Command, Base>::Accept(QelPrinterCodeTraverser& traverser) const {
    return traverser.Visit(static_cast<const Command&>(*this));
}

template <class Command, class Base>
QelPrinterCodeCommand* QelPrinterCodeCommandOf<Command, Base>::Clone() const try {
    return new Command(static_cast<const Command&>(*this));
} catch (const std::bad_alloc&) {
    return nullptr;
}
