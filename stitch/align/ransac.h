// Private: leaves out the data that don't agree with most others on a model.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <random>
#include <vector>

// Tries models of random samples of three. `fit` makes the model of a sample, if there is one, and `agrees`
// says whether a datum fits the present model. Where no three agree, none is left. The same seed gives the
// same samples, so that stitches repeat.
template <class Datum, class Fit, class Agrees>
void KeepAgreeing(std::vector<Datum>& data, uint32_t seed, double confidence, Fit fit, Agrees agrees) {
    constexpr int kSample = 3, kMostSamples = 500;
    std::linear_congruential_engine<uint32_t, 214013, 2531011, 0> random(seed);
    const int count = int(data.size());
    std::vector<char> best(count), agree(count);
    int most = kSample - 1;
    double limit = count < kSample ? 0 : kMostSamples;
    for (int i = 0; i < limit; ++i) {
        std::vector<int> chosen;
        std::vector<Datum> sample;
        while (sample.size() < kSample) {
            const int index = int(random() >> 16 & 32767) % count;
            if (std::ranges::find(chosen, index) == chosen.end()) {
                chosen.push_back(index);
                sample.push_back(data[index]);
            }
        }
        if (!fit(sample))
            continue;
        std::ranges::transform(data, agree.begin(), agrees);
        const int agreeing = int(std::ranges::count(agree, true));
        if (agreeing <= most)
            continue;
        most = agreeing;
        best = agree;
        // So many samples hold one without a false datum, as surely as asked.
        const double pure = std::pow(double(agreeing) / count, kSample);
        limit = std::min(limit, std::floor(std::log(1 - confidence) / std::log(1 - pure) + 1));
    }
    auto next = best.begin();
    std::erase_if(data, [&](const Datum&) { return !*next++; });
}
