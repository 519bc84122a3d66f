// Reading the rules.
#include "skin/engine/reading/resource_rules.h"

#include <algorithm>

namespace {

constexpr int kDeepest = 64;
constexpr int kMappedId = 1;
constexpr int kLinkedFile = 2;

// Reads the records of one rule. Everything answers whether it could be read; unknown records are skipped.
class RuleReader {
public:
    explicit RuleReader(MarkupReader& reader) : reader_(reader) {}

    bool ReadRule(int32_t* kind, ResourceRule* rule) {
        return ReadItem([&](uint32_t tag) {
            switch (tag) {
            case Tag("rest"):
                return ReadInto(kind);
            case Tag("idrg"):
                rule->ids = std::make_unique<IdSet>();
                return ReadIds(*rule->ids);
            case Tag("resv"):
                return ReadNode(rule->node);
            }
            return reader_.Skip();
        });
    }

    bool ReadChain(int32_t* key, FallbackChain* chain) {
        return ReadItem([&](uint32_t tag) {
            switch (tag) {
            case Tag("selt"):
                return ReadInto(key);
            case Tag("seli"):
                return ReadFallback(*chain, nullptr);
            }
            return reader_.Skip();
        });
    }

private:
    template <class ReadOne>
    bool ReadAll(ReadOne readOne) {
        struct Step {
            int& depth;
            explicit Step(int& counted) : depth(counted) { depth++; }
            ~Step() { depth--; }
        } step(depth_);
        if (depth_ > kDeepest)
            return false;
        while (!reader_.IsAtEnd()) {
            const std::optional<uint32_t> tag = reader_.ReadShortTag();
            if (!tag || !readOne(*tag))
                return false;
        }
        return true;
    }

    template <class ReadOne>
    bool ReadItem(ReadOne readOne) {
        return reader_.ReadShortTag() == Tag("item") && ReadAll(readOne);
    }

    bool ReadInto(int32_t* value) {
        const std::optional<int32_t> read = reader_.ReadInteger();
        *value = read.value_or(*value);
        return read.has_value();
    }

    bool ReadIds(IdSet& ids) {
        return ReadAll([&](uint32_t tag) {
            if (tag == Tag("id")) {
                int32_t id = 0;
                const bool isRead = ReadInto(&id);
                ids.Add(id, isRead);
                return isRead;
            }
            if (tag != Tag("rang"))
                return reader_.Skip();
            const std::optional<POINT> range = reader_.ReadPoint(true);
            if (range)
                ids.Add(range->x, range->y);
            return range.has_value();
        });
    }

    bool ReadNode(std::unique_ptr<SelectorNode>& node) {
        node = std::make_unique<SelectorNode>();
        return ReadAll([&](uint32_t tag) {
            switch (tag) {
            case Tag("selt"):
                return ReadInto(&node->key);
            case Tag("expr"):
                return ReadExpression(node->expression);
            case Tag("vitm"): {
                VariantItem item;
                if (!ReadVariant(item))
                    return false;
                node->items.insert_or_assign(item.value, std::move(item));
                return true;
            }
            }
            return reader_.Skip();
        });
    }

    bool ReadVariant(VariantItem& item) {
        return ReadAll([&](uint32_t tag) {
            switch (tag) {
            case Tag("selv"):
                return ReadInto(&item.value);
            case Tag("expr"):
                return ReadExpression(item.expression);
            case Tag("arrs"):
                return ReadIdMap(item.ids);
            case Tag("resv"):
                return ReadNode(item.nested);
            }
            return reader_.Skip();
        });
    }

    bool ReadIdMap(std::map<int32_t, int32_t>& ids) {
        return ReadAll([&](uint32_t tag) {
            if (tag == Tag("pair")) {
                const std::optional<POINT> pair = reader_.ReadPoint(true);
                if (pair)
                    ids[pair->x] = pair->y;
                return pair.has_value();
            }
            return tag == Tag("list") ? ReadIdList(ids) : reader_.Skip();
        });
    }

    bool ReadIdList(std::map<int32_t, int32_t>& ids) {
        std::optional<int32_t> target;
        IdSet sources;
        const bool isRead = ReadAll([&](uint32_t tag) {
            if (tag == Tag("id"))
                return (target = reader_.ReadInteger()).has_value();
            return tag == Tag("idrg") ? ReadIds(sources) : reader_.Skip();
        });
        constexpr size_t kMostListed = 1 << 16;
        if (isRead && target)
            for (int32_t id : sources.List(kMostListed))
                ids[id] = *target;
        return isRead;
    }

    bool ReadExpression(std::unique_ptr<SelectorExpression>& expression) {
        int32_t kind = 0;
        return ReadAll([&](uint32_t tag) {
            if (tag == Tag("expt"))
                return ReadInto(&kind);
            if (tag != Tag("info") || (kind != kMappedId && kind != kLinkedFile))
                return reader_.Skip();
            expression = std::make_unique<SelectorExpression>();
            expression->isLinked = kind == kLinkedFile;
            return ReadAll([&](uint32_t inner) {
                if (inner == Tag("expc") && kind == kMappedId)
                    return ReadInto(&expression->constant);
                return inner == Tag("seli") ? ReadTerm(expression->terms.emplace_back()) : reader_.Skip();
            });
        });
    }

    bool ReadTerm(SelectorExpression::Term& term) {
        return ReadAll([&](uint32_t tag) {
            switch (tag) {
            case Tag("selt"):
                return ReadInto(&term.key);
            case Tag("selc"):
                return ReadInto(&term.multiplier);
            case Tag("sele"):
                return ReadAll([&](uint32_t inner) {
                    if (inner != Tag("pair"))
                        return reader_.Skip();
                    const std::optional<POINT> pair = reader_.ReadPoint(true);
                    if (pair)
                        term.indexes.emplace_back(pair->x, pair->y);
                    return pair.has_value();
                });
            }
            return reader_.Skip();
        });
    }

    // `parent` is null for the root, whose children need no entry.
    bool ReadFallback(FallbackChain& chain, const int32_t* parent) {
        int32_t value = -1;
        return ReadAll([&](uint32_t tag) {
            if (tag == Tag("selv")) {
                if (!ReadInto(&value))
                    return false;
                if (!parent)
                    chain.root = value;
                else if (*parent == -1 || *parent != chain.root)
                    chain.parents[value] = *parent;
                return true;
            }
            if (tag != Tag("subs"))
                return reader_.Skip();
            return ReadAll([&](uint32_t inner) {
                return inner == Tag("seli") ? ReadFallback(chain, &value) : reader_.Skip();
            });
        });
    }

    MarkupReader& reader_;
    int depth_ = 0;
};

} // namespace

ResourceRules::ResourceRules(const FileBytes& file, uint64_t start) {
    const Record head = file.Read(start, 16);
    if (head.TagAt(4) != Tag("resv"))
        return;
    const uint64_t headSize = head.U32(0);
    const uint64_t chunkSize = std::min<uint64_t>(head.U32(8), file.Room(start));
    const uint64_t count = std::min<uint64_t>(head.U32(12), file.Room(start + headSize) / 8);
    const Record index = file.Read(start + headSize, count * 8);
    const uint64_t data = headSize + uint64_t{head.U32(12)} * 8;
    for (uint64_t i = 0; i < count; i++) {
        const uint64_t from = data + index.U32(i * 8 + 4);
        const uint64_t to = i + 1 < head.U32(12) ? data + index.U32(i * 8 + 12) : chunkSize;
        if (to <= from || to > chunkSize)
            continue;
        MarkupReader reader(file, start + from, to - from);
        int32_t key = 0;
        if (index.U32(i * 8) == 1) {
            ResourceRule rule;
            if (RuleReader(reader).ReadRule(&key, &rule) && key)
                rules_.insert_or_assign(key, std::move(rule));
        } else if (index.U32(i * 8) == 2) {
            FallbackChain chain;
            if (RuleReader(reader).ReadChain(&key, &chain) && key)
                chains_.insert_or_assign(key, std::move(chain));
        }
    }
}

void IdSet::Add(int32_t first, int32_t count) {
    if (count >= 1)
        ranges_.push_back({first, count, 0});
    isSorted_ = false;
}

bool IdSet::Contains(int32_t id) {
    if (!std::exchange(isSorted_, true)) {
        std::ranges::stable_sort(ranges_, {}, &Range::first);
        int64_t reach = INT64_MIN;
        for (Range& range : ranges_)
            range.reach = reach = std::max(reach, int64_t{range.first} + range.count);
    }
    const auto found =
        std::ranges::partition_point(ranges_, [&](const Range& range) { return range.reach <= id; });
    return found != ranges_.end() && found->first <= id;
}

int32_t IdSet::Size() const {
    int64_t size = 0;
    for (const Range& range : ranges_)
        size += range.count;
    return static_cast<int32_t>(std::min<int64_t>(size, INT32_MAX));
}

std::vector<int32_t> IdSet::List(size_t most) const {
    std::vector<int32_t> ids;
    for (const Range& range : ranges_)
        for (int64_t i = 0; i < range.count && ids.size() < most; i++)
            ids.push_back(static_cast<int32_t>(range.first + i));
    return ids;
}
