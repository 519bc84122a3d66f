// Each lane of a vector is a line. The lanes never mix, so the result does not depend on how many there are.
#include "raw/core/retouch/line_solver.h"

#include "platform/vector_code.h"
#include "raw/core/context/basics.h"
#include "raw/core/context/switches.h"

#include <algorithm>

namespace raw {
namespace {

constexpr double kNoDescent = 1e-19;
constexpr double kPlainDiagonal = 2; // of a cell that is neither marked nor an end

struct alignas(32) FourLines {
    typedef double Lanes __attribute__((vector_size(32)));
    Lanes lanes = {};
};

struct alignas(64) EightLines {
    typedef double Lanes __attribute__((vector_size(64)));
    Lanes lanes = {};
};

// Lines side by side from their first cells on. Beyond its end a line has zeros in all arrays.
template <typename Place>
class Batch {
public:
    using Lanes = typename Place::Lanes;
    static constexpr size_t kLanes = sizeof(Place) / sizeof(double);

    explicit Batch(std::span<const LineSystem> systems) : systems_(systems) {
        for (const LineSystem& system : systems)
            count_ = std::max(count_, system.line.count);
        arrays_.resize(4 * (count_ + 1));
        diagonal_ = arrays_.data();
        values_ = diagonal_ + count_ + 1;
        residual_ = values_ + count_ + 1;
        direction_ = residual_ + count_ + 1;
        ForEachCell([&](const LineSystem& system, size_t i, size_t lane) {
            diagonal_[i].lanes[lane] = system.diagonal[i];
        });
        FindPlainMiddle();
    }

    void Descend(size_t steps, double damping, Color* cells) {
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
            ForEachCell([&](const LineSystem& system, size_t i, size_t lane) {
                values_[i].lanes[lane] = cells[system.line.Cell(i)].lanes[channel];
                residual_[i].lanes[lane] = system.wanted[i].lanes[channel];
            });
            ConjugateGradients(steps, damping);
            ForEachCell([&](const LineSystem& system, size_t i, size_t lane) {
                cells[system.line.Cell(i)].lanes[channel] = values_[i].lanes[lane];
            });
        }
    }

private:
    template <typename Visit>
    void ForEachCell(Visit visit) const {
        for (size_t i = 0; i < count_; ++i)
            for (size_t lane = 0; lane < systems_.size(); ++lane)
                if (const size_t length = systems_[lane].line.count; i < length && length > 1)
                    visit(systems_[lane], i, lane);
    }

    // Lanes without a line stay 0 whatever their diagonal.
    void FindPlainMiddle() {
        const auto isPlain = [&](size_t i) {
            return std::ranges::all_of(systems_, [i](const LineSystem& system) {
                return i < system.line.count && system.diagonal[i] == kPlainDiagonal;
            });
        };
        plainFirst_ = plainEnd_ = count_ / 2;
        while (plainFirst_ > 0 && isPlain(plainFirst_ - 1))
            --plainFirst_;
        while (isPlain(plainEnd_))
            ++plainEnd_;
    }

    // Calls use(i, x[i], the matrix times x at i) along the lines; fetch(i, into) gives each x[i] once.
    template <typename Fetch, typename Use>
    void Multiply(Fetch fetch, Use use) const {
        const size_t count = count_, plainFirst = plainFirst_, plainEnd = plainEnd_;
        Lanes before = {}, own, after;
        fetch(0, own);
        size_t i = 0;
        const auto withDiagonal = [&](size_t end) {
            for (; i < end; ++i, before = own, own = after) {
                fetch(i + 1, after);
                const Lanes diagonal = diagonal_[i].lanes;
                use(i, own, diagonal > 0 ? diagonal * own - before - after : 0);
            }
        };
        withDiagonal(plainFirst);
        for (; i < plainEnd; ++i, before = own, own = after) {
            fetch(i + 1, after);
            use(i, own, kPlainDiagonal * own - before - after);
        }
        withDiagonal(count);
    }

    // The residual comes in as what is wanted. Long lines do not fit the nearest cache, so a step passes over
    // them only twice: it multiplies in both passes rather than store the product, and it moves the values
    // while it makes the next direction.
    void ConjugateGradients(size_t steps, double damping) {
        Place *values = values_, *residual = residual_, *direction = direction_;
        Lanes error = {};
        const auto reduceResidual = [&](const Place* x, const Lanes& length) {
            error = Lanes{};
            Multiply([&](size_t i, Lanes& into) { into = x[i].lanes; },
                     [&](size_t i, const Lanes&, const Lanes& product) {
                         const Lanes rest = residual[i].lanes - length * product;
                         residual[i].lanes = rest;
                         error += rest * rest;
                     });
        };
        reduceResidual(values, Lanes{} + 1);

        std::fill_n(direction, count_, Place());
        Lanes stride = {}, kept = {};
        // A line that has arrived takes steps of length 0.
        for (auto descends = error != 0; steps > 0; --steps) {
            Lanes curvature = {};
            Multiply(
                [&](size_t i, Lanes& into) {
                    const Lanes last = direction[i].lanes;
                    values[i].lanes += stride * last;
                    direction[i].lanes = into = kept * last + residual[i].lanes;
                },
                [&](size_t, const Lanes& own, const Lanes& product) { curvature += own * product; });
            descends &= (error != 0) & ((curvature >= kNoDescent) | (curvature <= -kNoDescent));
            const Lanes length = descends ? error / curvature : 0, lastError = error;
            reduceResidual(direction, length);
            stride = damping * length;
            kept = descends ? error / lastError : 0;
        }
        for (size_t i = 0; i < count_; ++i)
            values[i].lanes += stride * direction[i].lanes;
    }

    std::span<const LineSystem> systems_;
    size_t count_ = 0;
    size_t plainFirst_ = 0, plainEnd_ = 0; // between them, all lines have the plain diagonal
    std::vector<Place> arrays_;
    Place *diagonal_, *values_, *residual_, *direction_; // in it, each with a 0 beyond the longest line
};

VECTOR_CODE __attribute__((flatten)) void Descend(Batch<FourLines>& batch, size_t steps, double damping,
                                                  Color* cells) {
    batch.Descend(steps, damping, cells);
}

#if defined(__x86_64__)
__attribute__((target("avx512f,avx512dq"), flatten)) void Descend(Batch<EightLines>& batch, size_t steps,
                                                                  double damping, Color* cells) {
    batch.Descend(steps, damping, cells);
}
#endif

template <typename Place>
void DescendBy(std::span<const LineSystem> systems, size_t steps, double damping, Color* cells) {
    constexpr size_t kLanes = Batch<Place>::kLanes;
    for (size_t first = 0; first < systems.size(); first += kLanes) {
        Batch<Place> batch(systems.subspan(first, std::min(kLanes, systems.size() - first)));
        Descend(batch, steps, damping, cells);
    }
}

} // namespace

void DescendLines(std::span<const LineSystem> systems, size_t steps, double damping, Color* cells) {
#if defined(__x86_64__)
    if (switches.vectorBodies && __builtin_cpu_supports("avx512dq"))
        return DescendBy<EightLines>(systems, steps, damping, cells);
#endif
    DescendBy<FourLines>(systems, steps, damping, cells);
}

} // namespace raw
