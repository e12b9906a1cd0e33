#include "scene/print/QelPrinterCode.h"

#include <cmath>

namespace {

void Move(QelVector3* point, const QelVector3& way) {
    for (int axis = 0; axis < 3; ++axis)
        (*point)[axis] += way[axis];
}

QelVector3& Sum(const QelVector3& a, const QelVector3& b, QelVector3& out) {
    out = a;
    Move(&out, b);
    return out;
}

float Distance(const QelVector3& a, const QelVector3& b) {
    return std::hypot(b.x - a.x, b.y - a.y, b.z - a.z);
}

} // namespace

bool QelPrinterCodeCommand::Accept(QelPrinterCodeTraverser& traverser) const {
    return traverser.Visit(*this);
}

QelPrinterCodeCommand* QelPrinterCodeCommand::Clone() const {
    return new (std::nothrow) QelPrinterCodeCommand(*this);
}

void QelPrinterCodeMoveCommand::Translate(const QelVector2& way) {
    Move(&fTarget, {way.x, way.y, 0});
}

void QelPrinterCodeMoveCommand::Translate(const QelVector3& way) { Move(&fTarget, way); }

QelVector3& QelPrinterCodeMoveCommand::GetStartPoint(QelVector3& out) const {
    return Sum(fTarget, fOffset, out);
}

QelVector3& QelPrinterCodeMoveCommand::GetEndPoint(QelVector3& out) const {
    return Sum(fTarget, fOffset, out);
}

float QelPrinterCodeMoveCommandFDM::GetLength() const {
    return float(std::abs(fEndValue - fStartValue));
}

void QelPrinterCodeMoveSequenceCommand::Translate(const QelVector2& way) {
    Translate(QelVector3{way.x, way.y, 0});
}

void QelPrinterCodeMoveSequenceCommand::Translate(const QelVector3& way) {
    for (QelVector3& point : fPoints)
        Move(&point, way);
}

QelVector3& QelPrinterCodeMoveSequenceCommand::GetStartPoint(QelVector3& out) const {
    return Sum(fPoints.front(), fOffset, out);
}

QelVector3& QelPrinterCodeMoveSequenceCommand::GetEndPoint(QelVector3& out) const {
    return Sum(fPoints.back(), fOffset, out);
}

float QelPrinterCodeMoveSequenceCommand::GetLength() const {
    float length = 0;
    for (size_t i = 1; i < fPoints.size(); ++i)
        length += Distance(fPoints[i - 1], fPoints[i]);
    return length;
}

int QelPrinterCodeMoveSequenceCommand::InsertPoint(int index, const QelVector3& point) {
    fPoints.insert(fPoints.begin() + index, point);
    return index;
}

int QelPrinterCode::AddCommand(std::unique_ptr<QelPrinterCodeCommand> command) {
    return InsertCommand(int(fCommands.size()), std::move(command));
}

int QelPrinterCode::InsertCommand(int index, std::unique_ptr<QelPrinterCodeCommand> command) {
    fCommands.insert(fCommands.begin() + index, std::move(command));
    return index;
}

bool QelPrinterCode::Traverse(QelPrinterCodeTraverser& traverser) const {
    traverser.Begin();
    for (const auto& command : fCommands)
        if (command) command->Accept(traverser);
    traverser.End();
    return true;
}
