// Samplers can't stay in a struct. Each becomes a variable beside it: "lights_map[1]" is what was
// "lights[1].map".
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/cg/rewrite/QelCgTokens.h"

class QelCgStructSamplers {
public:
    struct Sampler {
        std::string type, name;
    };

    void AddMember(const std::string& structName, const std::string& member,
                   const std::string& samplerType);
    bool AreIn(const std::string& structName) const { return fMembers.contains(structName); }

    // Returns what has to be declared beside the variable.
    std::vector<Sampler> AddVariable(const std::string& structName, const std::string& name);
    // A variable that starts as a copy of `origin`, such as "lights[i]", still uses its samplers.
    void AddCopy(const std::string& structName, const std::string& name, const QelCgTokens& origin);

    // The sampler that "lights[i]" has as this member; empty if there is none.
    QelCgTokens Find(const QelCgTokens& variable, const std::string& member) const;
    // All that it has. Functions take them behind the struct.
    std::vector<QelCgTokens> FindAll(const QelCgTokens& variable) const;

private:
    struct Variable {
        std::string structName;
        QelCgTokens origin; // of a copy
    };

    const Variable* FindVariable(const QelCgTokens& operand) const;

    std::map<std::string, std::map<std::string, std::string>> fMembers; // types by struct and name
    std::map<std::string, Variable> fVariables;
};
