// Following the rules to a resource.
#include "skin/engine/base/settings.h"
#include "skin/engine/reading/resource_rules.h"

#include <algorithm>

namespace {

// What a setting counts as when nobody has set it.
int32_t DefaultValue(int32_t key) {
    return key == kSettingLanguage ? kEnglish : 0;
}

int32_t PresentSetting(int32_t key, int32_t otherwise) {
    const int32_t value = GetSetting(key, -1);
    return value == -1 ? otherwise : value;
}

} // namespace

int32_t SelectorNode::PresentValue() const {
    return PresentSetting(key, DefaultValue(key));
}

SelectorValues SelectorExpression::PresentValues() const {
    SelectorValues values;
    for (const Term& term : terms)
        values.emplace(term.key, PresentSetting(term.key, term.indexes.empty() ? DefaultValue(term.key)
                                                                               : term.indexes[0].first));
    return values;
}

int32_t SelectorExpression::Map(int32_t id, const SelectorValues& values) const {
    if (values.size() != terms.size())
        return -1;
    // Wraps like the 32-bit words that it is made of.
    uint32_t sum = static_cast<uint32_t>(id) + static_cast<uint32_t>(constant);
    for (const Term& term : terms) {
        const auto value = values.find(term.key);
        if (value == values.end())
            return -1;
        int32_t index = value->second;
        if (!term.indexes.empty()) {
            const auto known = std::ranges::find(term.indexes, index, &std::pair<int32_t, int32_t>::first);
            if (known == term.indexes.end())
                return -1;
            index = known->second;
        }
        sum += static_cast<uint32_t>(term.multiplier) * static_cast<uint32_t>(index);
    }
    return static_cast<int32_t>(sum);
}

// A chain that leads back to a value ends there.
std::vector<int32_t> FallbackChain::After(int32_t value) const {
    std::vector<int32_t> values = {value};
    while (value != -1 && value != root) {
        const auto parent = parents.find(value);
        value = parent == parents.end() ? root : parent->second;
        if (value == -1 || std::ranges::find(values, value) != values.end())
            break;
        values.push_back(value);
    }
    values.erase(values.begin());
    return values;
}

std::vector<int32_t> ResourceRules::Fallbacks(int32_t key, int32_t value) const {
    const auto chain = chains_.find(key);
    return chain == chains_.end() ? FallbackChain{DefaultValue(key), {}}.After(value)
                                  : chain->second.After(value);
}

bool ResourceRules::Walk(const SelectorExpression& expression, const SelectorValues& start,
                         const std::function<bool(const SelectorValues&)>& visit) const {
    if (expression.terms.empty() || start.empty())
        return false;
    // Every key with all values to try, in the order of the terms.
    std::vector<std::pair<int32_t, std::vector<int32_t>>> choices;
    for (const auto& term : expression.terms) {
        const auto value = start.find(term.key);
        if (value == start.end())
            return false;
        std::vector<int32_t> values = Fallbacks(term.key, value->second);
        values.insert(values.begin(), value->second);
        choices.emplace_back(term.key, std::move(values));
    }
    constexpr int kMostVisits = 10000;
    SelectorValues values = start;
    std::vector<size_t> at(choices.size());
    for (int visits = 0; visits < kMostVisits; visits++) {
        size_t changed = at.size();
        while (changed && ++at[changed - 1] == choices[changed - 1].second.size())
            at[--changed] = 0;
        if (!changed)
            return false;
        for (size_t i = 0; i < at.size(); i++)
            values[choices[i].first] = choices[i].second[at[i]];
        if (visit(values))
            return true;
    }
    return false;
}

// ---- Texts, fonts, image sets

struct ResourceRules::Request {
    int32_t id;
    const FindPlain& plain;
    bool isDecided = false;
};

ZelObject ResourceRules::Resolve(int kind, int32_t id, const FindPlain& plain, bool* isDecided) const {
    const auto rule = rules_.find(kind);
    if (rule == rules_.end() || !rule->second.node || (rule->second.ids && !rule->second.ids->Contains(id)))
        return nullptr;
    Request request = {id, plain};
    ZelObject result = Resolve(*rule->second.node, request);
    *isDecided = request.isDecided;
    return result;
}

ZelObject ResourceRules::Map(int32_t id, Request& request) const {
    if (id == -1)
        return nullptr;
    ZelObject result = id ? request.plain(id) : nullptr;
    request.isDecided = result || !id;
    return result;
}

ZelObject ResourceRules::Resolve(const SelectorNode& node, Request& request) const {
    const SelectorExpression* expression = node.expression.get();
    if (expression && expression->isLinked)
        return nullptr;
    const SelectorValues values = expression ? expression->PresentValues() : SelectorValues();
    if (expression) {
        ZelObject result = Map(expression->Map(request.id, values), request);
        if (result || request.isDecided)
            return result;
    }
    std::vector<int32_t> tried = Fallbacks(node.key, node.PresentValue());
    tried.insert(tried.begin(), node.PresentValue());
    for (int32_t value : tried) {
        const auto item = node.items.find(value);
        if (item == node.items.end())
            continue;
        if (ZelObject result = Resolve(item->second, request))
            return result;
        if (request.isDecided)
            return nullptr;
    }
    ZelObject result = nullptr;
    if (expression)
        Walk(*expression, values, [&](const SelectorValues& others) {
            result = Map(expression->Map(request.id, others), request);
            return result != nullptr;
        });
    return result;
}

ZelObject ResourceRules::Resolve(const VariantItem& item, Request& request) const {
    if (item.expression && !item.expression->isLinked) {
        const int32_t id = item.expression->Map(request.id, item.expression->PresentValues());
        if (ZelObject result = Map(id, request))
            return result;
    }
    if (request.isDecided)
        return nullptr;
    if (const auto mapped = item.ids.find(request.id); mapped != item.ids.end())
        if (ZelObject result = Map(mapped->second, request))
            return result;
    return !request.isDecided && item.nested ? Resolve(*item.nested, request) : nullptr;
}

const IdSet* ResourceRules::IdsOf(int kind) const {
    const auto rule = rules_.find(kind);
    return rule == rules_.end() ? nullptr : rule->second.ids.get();
}

// ---- Scripts

bool ResourceRules::ApplyScripts(const ApplyScript& apply) const {
    const auto rule = rules_.find(kResourceScript);
    if (rule == rules_.end())
        return false;
    constexpr size_t kMostElements = 1 << 16;
    if (rule->second.ids && rule->second.node)
        for (int32_t id : rule->second.ids->List(kMostElements))
            Apply(*rule->second.node, id, apply);
    return true;
}

bool ResourceRules::Apply(const SelectorNode& node, int32_t id, const ApplyScript& apply) const {
    const SelectorExpression* expression = node.expression.get();
    const SelectorValues values = expression ? expression->PresentValues() : SelectorValues();
    const bool isMapped = expression && !expression->isLinked;
    if (isMapped && apply(expression->Map(id, values), id))
        return true;
    std::vector<int32_t> tried = Fallbacks(node.key, node.PresentValue());
    tried.insert(tried.begin(), node.PresentValue());
    for (int32_t value : tried)
        if (const auto item = node.items.find(value); item != node.items.end())
            if (Apply(item->second, id, apply))
                return true;
    return isMapped && Walk(*expression, values, [&](const SelectorValues& others) {
               return apply(expression->Map(id, others), id);
           });
}

bool ResourceRules::Apply(const VariantItem& item, int32_t id, const ApplyScript& apply) const {
    if (item.expression && !item.expression->isLinked) {
        const int32_t script = item.expression->Map(id, item.expression->PresentValues());
        if (script != -1 && apply(script, id))
            return true;
    }
    if (const auto mapped = item.ids.find(id); mapped != item.ids.end() && apply(mapped->second, id))
        return true;
    return item.nested && Apply(*item.nested, id, apply);
}
