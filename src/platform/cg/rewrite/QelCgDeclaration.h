// What stands before a variable's value: "uniform float3 tints[2] : DIFFUSE <annotations>".
#pragma once

#include <set>
#include <string>

#include "platform/cg/rewrite/QelCgExpressions.h"

struct QelCgDeclaration {
    std::set<std::string> qualifiers;
    std::string type;
    QelCgToken name;
    QelCgTokens dimensions; // "[2]"
    std::string semantic;
    bool isRectangle = false, isEffect = false;

    bool Has(const char* qualifier) const { return qualifiers.contains(qualifier); }
};

// The parts follow each other in this order. A declaration without a name has no second one.
QelCgDeclaration QelReadCgType(QelCgCursor& cursor);
QelCgToken QelReadCgName(QelCgCursor& cursor);
void QelReadCgRest(QelCgCursor& cursor, QelCgExpressions& expressions,
                   QelCgDeclaration* declaration);
