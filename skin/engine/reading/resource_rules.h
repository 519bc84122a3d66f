// Private: which texts, fonts, pictures and scripts of a layout file stand for others under the present
// settings, above all the language. A rule leads from a number through settings to another number; settings
// without an entry fall back to others, at last to English.
#pragma once

#include "skin/engine/reading/markup_reader.h"

#include <functional>
#include <map>
#include <memory>

constexpr int kResourceText = 1;
constexpr int kResourceFont = 2;
constexpr int kResourceScript = 3;
constexpr int kResourceImageSet = 4;

class IdSet {
public:
    void Add(int32_t first, int32_t count);
    bool Contains(int32_t id);
    int32_t Size() const;
    // At most so many, range by range.
    std::vector<int32_t> List(size_t most) const;

private:
    struct Range {
        int32_t first, count;
        int64_t reach = 0; // the end of all up to this one, once they are sorted
    };
    std::vector<Range> ranges_;
    bool isSorted_ = false;
};

using SelectorValues = std::map<int32_t, int32_t>; // a setting's key and its value

// Makes another number of one, from the values of some settings.
struct SelectorExpression {
    struct Term {
        int32_t key = 0;
        std::vector<std::pair<int32_t, int32_t>> indexes; // a value and its index
        int32_t multiplier = 0;
    };
    bool isLinked = false; // names other files, which are never there
    int32_t constant = 0;
    std::vector<Term> terms;

    SelectorValues PresentValues() const;
    // -1 when the values don't lead to one.
    int32_t Map(int32_t id, const SelectorValues& values) const;
};

struct SelectorNode;

struct VariantItem {
    int32_t value = -1;
    std::unique_ptr<SelectorExpression> expression;
    std::map<int32_t, int32_t> ids; // 0: there is none in this variant
    std::unique_ptr<SelectorNode> nested;
};

struct SelectorNode {
    int32_t key = 0;
    std::unique_ptr<SelectorExpression> expression;
    std::map<int32_t, VariantItem> items;

    int32_t PresentValue() const;
};

struct ResourceRule {
    std::unique_ptr<IdSet> ids; // none: all
    std::unique_ptr<SelectorNode> node;
};

struct FallbackChain {
    int32_t root = -1;
    std::map<int32_t, int32_t> parents;

    // The values after this one, up to the root.
    std::vector<int32_t> After(int32_t value) const;
};

class ResourceRules {
public:
    ResourceRules() = default;
    ResourceRules(const FileBytes& file, uint64_t start);

    using FindPlain = std::function<ZelObject(int32_t id)>;
    // `isDecided` is set when the answer holds, also that there is none.
    ZelObject Resolve(int kind, int32_t id, const FindPlain& plain, bool* isDecided) const;

    // The ids that the rule of this kind covers; null without a rule or a set.
    const IdSet* IdsOf(int kind) const;

    // Answers whether the rules decide about scripts at all. `apply` answers whether it has the script.
    using ApplyScript = std::function<bool(int32_t script, int32_t id)>;
    bool ApplyScripts(const ApplyScript& apply) const;

private:
    std::vector<int32_t> Fallbacks(int32_t key, int32_t value) const;
    // Visits the other combinations of values, until one visit succeeds.
    bool Walk(const SelectorExpression& expression, const SelectorValues& start,
              const std::function<bool(const SelectorValues&)>& visit) const;

    struct Request;
    ZelObject Map(int32_t id, Request& request) const;
    ZelObject Resolve(const SelectorNode& node, Request& request) const;
    ZelObject Resolve(const VariantItem& item, Request& request) const;
    bool Apply(const SelectorNode& node, int32_t id, const ApplyScript& apply) const;
    bool Apply(const VariantItem& item, int32_t id, const ApplyScript& apply) const;

    std::map<int32_t, ResourceRule> rules_;
    std::map<int32_t, FallbackChain> chains_;
};
