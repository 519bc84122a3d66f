// Trains the eye classifier on drawn windows, by real-valued boosting, and prints its table as a source file.
// The stages, their thresholds, how many features there are of each kind, and the beginning of four features
// are given; the scores are moved until nearly all eyes pass.
#include "platform/parallel.h"
#include "tools/redeye/classifier/classifier.h"
#include "tools/redeye/repair.h"
#include "tools/redeye/test_scenes.h"

#include <cstdio>
#include <map>

using namespace redeye;

namespace {

// A batch is drawn whole, so a collection can end with more examples than asked for.
constexpr int kEyes = 10000, kOthers = 10000, kPoolSize = 1500, kMostScenesPerBatch = 4000;
// The smoothing keeps the logarithm finite where a bin holds only one kind. A bin with half the
// weight in others and no eye scores 210 * ln(0.002 / 0.502), about -1160; one that holds nothing
// scores 0.
constexpr double kLostPerStage = 0.01, kScoreScale = 420, kSmoothing = 0.002;
constexpr int kLowestScore = -1718, kHighestScore = 1740, kGivenScores = 6;

// The key is the feature's index over all stages: 3 begins the second stage and 101 the fourth.
// Only the first kGivenScores scores are fixed; the rest start at zero and are fitted.
const std::map<int, Feature> kGiven = {
    {0, {{kRedChroma, kUpperMinusLower, 4, 0, 2, 14}, -971, 63, {-1158, 0, 0, -1364, -317, -238}}},
    {1, {{kRedChroma, kLeftMinusRight, 12, 10, 6, 5}, -723, 68, {-1184, -1330, -1411, -1372, -1517, -1604}}},
    {3, {{kLuma, kDiagonal, 10, 10, 10, 2}, -924, 66, {1257, 1398, 1463, 1523, 362, 371}}},
    {101, {{kRedChroma, kLeftMinusRight, 12, 10, 6, 5}, -380, 57, {-1182, -406, -234, -290, -278, -231}}}};

// A window as the detectors see it.
struct Example {
    // Must stand before `planes`, which is built from its buffer. Moving an example keeps the
    // buffer and so the planes' pointers; a copy would have planes pointing into the memory of its
    // source.
    std::vector<int32_t> memory;
    EyePlanes planes;
    std::optional<Window> window;
    int total = 0, runningSum = 0;
    double weight = 0;

    // Takes one sample more on each side, because a window must not begin in the first row or
    // column. Flipping swaps row 0 with row side + 1, so the window itself stays in place.
    Example(const RgbPicture& picture, int left, int top, int side, bool flips)
        : memory(EyePlanes::WordsFor(side + 2)), planes(memory.data(), side + 2) {
        planes.Fill([&](int x, int y) { return picture.YccAt(left + x, top + (flips ? side + 1 - y : y)); });
        window = planes.WindowGate(1, 1, side, kScanDeviations);
    }
    // Needs a window. Draw keeps no example without one.
    int ValueOf(const FeatureShape& shape) const { return planes.ValueOf(shape, *window); }
    int ScoreOf(const Feature& feature) const {
        return feature.scores[feature.BinOf(ValueOf(feature.shape))];
    }
};
using Examples = std::vector<Example>;

class Trainer {
public:
    // The given features are spent before any is chosen, so that the free choice leaves room for
    // them. Each stage collects anew, since only what passes the finished stages is worth learning
    // from.
    void Run() {
        for (const auto& [index, feature] : kGiven)
            Spend(feature.shape);
        for (const Stage& stage : kStages) {
            Collect(eyes_, kEyes, true);
            Collect(others_, kOthers, false);
            TrainStage(stage);
        }
    }

    // The braces follow the order of Feature's fields. The table goes to standard output and
    // progress to standard error, so the output can be redirected into a source file.
    void Print() const {
        std::puts("// Written by trainer/main.cpp, from drawn eyes.\n#include "
                  "\"tools/redeye/classifier/classifier.h\"\n\nnamespace redeye {\n\n// clang-format "
                  "off\nconst Feature kEyeClassifierData[kFeatureCount] = {");
        for (const auto& [shape, offset, width, scores] : features_) {
            std::printf("    {{%d, %d, %d, %d, %d, %d}, %d, %d, {", shape.channel, shape.type, shape.x,
                        shape.y, shape.width, shape.height, offset, width);
            for (int bin = 0; bin < kBins; ++bin)
                std::printf("%s%d,", bin % 16 == 0 ? "\n     " : " ", scores[bin]);
            std::puts("}},");
        }
        std::puts("};\n// clang-format on\n\n} // namespace redeye");
    }

private:
    // Windows of one scene that pass the stages so far. An eye's window is about seven pupil radii wide.
    Examples Draw(uint64_t seed, bool isEye) const {
        // Everything random here comes from the seed, so scenes can be drawn in parallel and still
        // come out the same.
        Dice dice(seed);
        const double radius = dice.Between(3, 7);
        // Reaches 8 radii from the middle. The farthest window, 2.4 radii away and 10 wide, ends
        // at about 7.4.
        const int size = static_cast<int>(16 * radius), middle = size / 2;
        const Paint skin = SkinOf(dice.Between(0, 1), dice);
        Scene scene(size, size, skin);
        // An eye that needs no mending is none, nor is what lies beside one.
        const double kind = isEye ? 1 : dice.Between(0, 1);
        // Of the others, the bounds set aside 6 in 100 for healthy eyes, 4 for mended ones and 8
        // for windows beside an eye; the rest are red things. For an eye `kind` is 1, so all three
        // are false.
        const bool isHealthy = kind < 0.06, isMended = !isHealthy && kind < 0.1,
                   isBesideEye = !isHealthy && !isMended && kind < 0.18;
        if (isEye || isHealthy || isMended || isBesideEye)
            DrawEye(scene, dice, skin, middle, middle, radius, dice.Around(0.42),
                    isHealthy ? HealthyPupil : AnyFlashRed);
        else
            DrawRedThing(scene, dice, radius);
        const RgbPicture picture = scene.Photograph(dice);
        const Paint light{dice.Between(0.85, 1.1), dice.Between(0.85, 1), dice.Between(0.7, 1)};
        ForBox(picture.Bounds(), [&](int x, int y) {
            const Rgb color = picture.At(x, y);
            picture.Set(
                x, y,
                {int(color.red * light.red), int(color.green * light.green), int(color.blue * light.blue)});
        });
        if (isMended)
            RepairDetected(picture, {middle, middle, static_cast<int>(radius)}, dice.Below(101), false);
        Examples found;
        // An eye's scene gets one try. Others get up to 12 but give two windows at most, so that
        // one scene doesn't crowd the collection.
        for (int i = 0; i < (isEye ? 1 : 12) && found.size() < 2; ++i) {
            const int side =
                static_cast<int>(radius * (isEye ? dice.Between(5.8, 8.4) : dice.Between(4, 10)));
            const double away = radius * (isBesideEye ? dice.Between(1.6, 2.4) : dice.Between(0, 0.4)),
                         direction = dice.Around(std::numbers::pi);
            // The example is side + 2 samples wide, so its middle is (side + 1) / 2 from its
            // first: 6.5 for a side of 12, with samples 0 to 13.
            const auto first = [&](double part) {
                return static_cast<int>(std::lround(middle + away * part - (side + 1) / 2.0));
            };
            Example example(picture, first(std::cos(direction)), first(std::sin(direction)), side,
                            dice.Chance(0.5));
            if (example.window && Passes(example))
                found.push_back(std::move(example));
        }
        return found;
    }

    // Follows EyeClassifierTest without leniency, and stops where the trained features end: with
    // 18 of them, after two stages. The running sum stays in the example for MoveScores, while
    // `total` is left at zero for boosting.
    bool Passes(Example& example) const {
        size_t next = 0;
        for (const Stage& stage : kStages) {
            if (next == features_.size())
                break;
            int total = 0;
            for (int i = 0; i < stage.features; ++i)
                total += example.ScoreOf(features_[next++]);
            example.runningSum += total;
            if (total < stage.leastTotal || example.runningSum < stage.leastRunningSum)
                return false;
        }
        return true;
    }

    // Late stages meet few things that fool the earlier ones, so the search has an end.
    void Collect(Examples& examples, size_t count, bool isEye) {
        constexpr int kMostBatches = 60;
        examples.clear();
        int batches = 0;
        // May end with fewer than `count` after 240000 scenes. The seed moves on across calls, so
        // no scene serves twice, neither for eyes and others nor for two stages.
        for (; examples.size() < count && batches < kMostBatches;
             ++batches, nextSeed_ += kMostScenesPerBatch) {
            std::vector<Examples> drawn(kMostScenesPerBatch);
            // Each task writes only its own slot, and the slots are joined in the order of the
            // seeds, however the threads ran.
            ParallelFor(kMostScenesPerBatch, [&](int i) { drawn[i] = Draw(nextSeed_ + i, isEye); });
            for (Examples& some : drawn)
                std::ranges::move(some, std::back_inserter(examples));
        }
        std::fprintf(stderr, "%zu %s in %d scenes\n", examples.size(), isEye ? "eyes" : "others",
                     batches * kMostScenesPerBatch);
    }

    void Spend(const FeatureShape& shape) {
        --channelsLeft_[shape.channel];
        --typesLeft_[shape.type];
    }

    // A feature with the bin of every eye, then of every other example.
    struct Trial {
        Feature feature;
        std::vector<uint8_t> bins;
    };

    // A bin width of 0 asks for offset and width to be taken from the values; given features keep
    // theirs.
    Trial Prepare(Feature feature) const {
        std::vector<int> values;
        for (const Examples* examples : {&eyes_, &others_})
            for (const Example& example : *examples)
                values.push_back(example.ValueOf(feature.shape));
        if (feature.binWidth == 0) {
            std::vector<int> sorted = values;
            std::ranges::sort(sorted);
            // Leaves out the outermost 1 in 500 at either end. From -900 to 1100 the width is 2000
            // / 32 + 1 = 63, and 32 such bins reach 1116. Values beyond fall into the first or
            // last bin.
            feature.offset = std::clamp(sorted[sorted.size() / 500], -2048, -316);
            feature.binWidth = std::clamp(
                (sorted[sorted.size() - sorted.size() / 500 - 1] - feature.offset) / kBins + 1, 16, 136);
        }
        Trial trial{feature, {}};
        for (const int value : values)
            trial.bins.push_back(static_cast<uint8_t>(feature.BinOf(value)));
        return trial;
    }

    std::vector<Trial> MakePool() {
        constexpr uint8_t kTypes[] = {kLeftMinusRight, kUpperMinusLower, kDiagonal};
        std::vector<Trial> pool(kPoolSize);
        for (Trial& trial : pool) {
            // Even, so that halving a box gives two equal cells of whole base samples.
            const int width = 2 + 2 * dice_.Below(8), height = 2 + 2 * dice_.Below(8);
            trial.feature = {{dice_.Chance(0.6) ? kLuma : kRedChroma, kTypes[dice_.Below(3)],
                              uint8_t(dice_.Below(kBaseSide - width + 1)),
                              uint8_t(dice_.Below(kBaseSide - height + 1)), uint8_t(width), uint8_t(height)},
                             0,
                             0,
                             {}};
        }
        // The dice are thrown before this, one after another; only the binning, which doesn't
        // touch them, is shared out.
        ParallelFor(kPoolSize, [&](int i) { pool[i] = Prepare(pool[i].feature); });
        return pool;
    }

    // Gives the bins from `first` on their scores, and answers how much of the weight would be left.
    double Fit(Trial& trial, int first) const {
        // Eyes and others weigh one half each. If they fill the bins alike, the roots add up to
        // 0.5; if they share no bin, to 0. The smaller the answer, the better the feature parts
        // them.
        double ofEyes[kBins] = {}, ofOthers[kBins] = {}, left = 0;
        // Runs through eyes and then others, in the order in which Prepare stored the bins.
        const uint8_t* bin = trial.bins.data();
        for (const Example& eye : eyes_)
            ofEyes[*bin++] += eye.weight;
        for (const Example& other : others_)
            ofOthers[*bin++] += other.weight;
        for (int i = first; i < kBins; ++i) {
            trial.feature.scores[i] = static_cast<int>(
                kScoreScale * 0.5 * std::log((ofEyes[i] + kSmoothing) / (ofOthers[i] + kSmoothing)));
            left += std::sqrt(ofEyes[i] * ofOthers[i]);
        }
        return left;
    }

    Feature ChooseFeature(std::vector<Trial>& pool) {
        // Given features skip the pool, and aren't spent here, as Run has done so.
        if (const auto given = kGiven.find(static_cast<int>(features_.size())); given != kGiven.end()) {
            Trial trial = Prepare(given->second);
            Fit(trial, kGivenScores);
            return trial.feature;
        }
        // A trial whose channel or type is used up keeps this value and loses to any that is
        // fitted.
        std::vector<double> left(pool.size(), 1e9);
        // Weights have changed since the last choice, so the whole pool is fitted again. `at`
        // inserts nothing, so the threads can read the maps together.
        ParallelFor(kPoolSize, [&](int i) {
            if (const FeatureShape& shape = pool[i].feature.shape;
                channelsLeft_.at(shape.channel) > 0 && typesLeft_.at(shape.type) > 0)
                left[i] = Fit(pool[i], 0);
        });
        const Feature& best = pool[std::ranges::min_element(left) - left.begin()].feature;
        Spend(best.shape);
        return best;
    }

    // What is classed wrongly so far weighs more; eyes and others weigh the same as a whole.
    static void Reweigh(Examples& examples, double sign) {
        // Fit's scores are logarithms times kScoreScale, so dividing by it undoes that. An eye
        // with total 420 weighs 0.37 before the division below, one with -420 weighs 2.72. At the
        // start of a stage all totals are 0 and the weights equal.
        double sum = 0;
        for (Example& example : examples)
            sum += example.weight = std::exp(-sign * example.total / kScoreScale);
        for (Example& example : examples)
            example.weight /= 2 * sum;
    }

    void TrainStage(const Stage& stage) {
        // One pool lasts the stage: the examples stay the same, so their bins do too.
        std::vector<Trial> pool = MakePool();
        for (int i = 0; i < stage.features; ++i) {
            Reweigh(eyes_, 1);
            Reweigh(others_, -1);
            features_.push_back(ChooseFeature(pool));
            // The next round weighs by these totals, so they must include the feature just chosen.
            for (Examples* examples : {&eyes_, &others_})
                for (Example& example : *examples)
                    example.total += example.ScoreOf(features_.back());
        }
        MoveScores(stage);
    }

    // Until the thresholds lie below all but a few eyes, and where the others are well below those, halfway
    // to them.
    void MoveScores(const Stage& stage) {
        const size_t first = features_.size() - stage.features;
        // The margin is the smaller distance to the two thresholds, and an example passes from 0
        // up. Totals are summed afresh because the scores move between rounds. A share of 0.01 of
        // 10000 picks the 101st lowest.
        const auto marginAt = [&](const Examples& examples, double share) {
            std::vector<int> margins;
            for (const Example& example : examples) {
                int total = 0;
                for (size_t i = first; i < features_.size(); ++i)
                    total += example.ScoreOf(features_[i]);
                margins.push_back(
                    std::min(total - stage.leastTotal, example.runningSum + total - stage.leastRunningSum));
            }
            std::ranges::sort(margins);
            return margins.empty()
                       ? 0
                       : margins[static_cast<size_t>(share * static_cast<double>(margins.size()))];
        };
        // One round can fall short, as given scores don't move, others stop at their limits, and
        // the division drops the remainder.
        for (int round = 0; round < 4; ++round) {
            // With margins of -90 for eyes and -300 for others, the middle is -195, so each of 15
            // features gains 13. That leaves eyes at 105 and others at -105. Where the others'
            // margin is the higher, the eyes' alone counts.
            const int ofEyes = marginAt(eyes_, kLostPerStage),
                      shift = -std::min(ofEyes, (ofEyes + marginAt(others_, 0.95)) / 2) / stage.features;
            for (size_t i = first; i < features_.size(); ++i)
                for (int bin = kGiven.contains(static_cast<int>(i)) ? kGivenScores : 0; bin < kBins; ++bin)
                    features_[i].scores[bin] =
                        std::clamp(features_[i].scores[bin] + shift, kLowestScore, kHighestScore);
        }
    }

    Dice dice_{1};
    uint64_t nextSeed_ = 1'000'000; // tests draw from the seeds below
    // Both maps add up to 161, which is kFeatureCount, with the given features counted in. Each
    // choice takes one from either map.
    std::map<int, int> channelsLeft_{{kLuma, 93}, {kRedChroma, 68}},
        typesLeft_{{kLeftMinusRight, 71}, {kUpperMinusLower, 70}, {kDiagonal, 20}};
    Examples eyes_, others_;
    std::vector<Feature> features_;
};

} // namespace

int main() {
    Trainer trainer;
    trainer.Run();
    trainer.Print();
}
