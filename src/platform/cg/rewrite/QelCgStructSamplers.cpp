#include "platform/cg/rewrite/QelCgStructSamplers.h"

namespace {

QelCgTokens nameSampler(QelCgTokens variable, const std::string& member) {
    variable.front().text += "_" + member;
    return variable;
}

} // namespace

void QelCgStructSamplers::AddMember(const std::string& structName, const std::string& member,
                                    const std::string& samplerType) {
    fMembers[structName][member] = samplerType;
}

std::vector<QelCgStructSamplers::Sampler> QelCgStructSamplers::AddVariable(
    const std::string& structName, const std::string& name) {
    const auto found = fMembers.find(structName);
    if (found == fMembers.end()) return {};
    fVariables[name] = {structName, {}};
    std::vector<Sampler> samplers;
    for (const auto& [member, type] : found->second)
        samplers.push_back({type, name + "_" + member});
    return samplers;
}

void QelCgStructSamplers::AddCopy(const std::string& structName, const std::string& name,
                                  const QelCgTokens& origin) {
    const Variable* copied = FindVariable(origin);
    if (copied) fVariables[name] = {structName, copied->origin.empty() ? origin : copied->origin};
}

QelCgTokens QelCgStructSamplers::Find(const QelCgTokens& variable,
                                      const std::string& member) const {
    const Variable* found = FindVariable(variable);
    if (!found || !fMembers.at(found->structName).contains(member)) return {};
    return nameSampler(found->origin.empty() ? variable : found->origin, member);
}

std::vector<QelCgTokens> QelCgStructSamplers::FindAll(const QelCgTokens& variable) const {
    const Variable* found = FindVariable(variable);
    if (!found) return {};
    std::vector<QelCgTokens> samplers;
    for (const auto& [member, type] : fMembers.at(found->structName))
        samplers.push_back(nameSampler(found->origin.empty() ? variable : found->origin, member));
    return samplers;
}

// The struct with samplers that "lights[i]" is.
const QelCgStructSamplers::Variable* QelCgStructSamplers::FindVariable(
    const QelCgTokens& operand) const {
    if (operand.empty()) return nullptr;
    const auto found = fVariables.find(operand.front().text);
    if (found == fVariables.end()) return nullptr;
    int depth = 0;
    for (size_t i = 1; i < operand.size(); ++i) {
        depth += operand[i] == "[";
        if (depth == 0) return nullptr; // such as "lights[i].levels[0]"
        depth -= operand[i] == "]";
    }
    return &found->second;
}
