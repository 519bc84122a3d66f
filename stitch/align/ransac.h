// Private: finds the largest set of data that agree on a model, by trying models of small random samples.
#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

// Always gives the same numbers for the same seed, so that stitches repeat.
class SampleGenerator {
public:
    explicit SampleGenerator(uint32_t seed) : state_(seed) {}
    int Next() { // 0 .. 32767
        state_ = state_ * 214013u + 2531011u;
        return static_cast<int>(state_ >> 16 & 32767u);
    }

private:
    uint32_t state_;
};

template <class Datum>
class CRansac {
public:
    CRansac(int sampleSize, uint32_t seed) : sampleSize_(sampleSize), generator_(seed) {}
    virtual ~CRansac() = default;

    virtual double Residual(const Datum& datum) = 0;
    virtual bool Fit(const std::vector<Datum>& data) = 0;

    // True when a model was found; it is then fitted to all data that Inliers() marks.
    bool Run(const std::vector<Datum>& data, double threshold, double confidence, int maximumIterations) {
        const int count = static_cast<int>(data.size());
        inliers_.assign(count, 0);
        if (count < sampleSize_)
            return false;
        std::vector<char> agree(count);
        std::vector<int> chosen;
        std::vector<Datum> sample;
        double limit = maximumIterations;
        int best = 0;
        for (int i = 0; i < limit; ++i) {
            chosen.clear();
            sample.clear();
            while (static_cast<int>(chosen.size()) < sampleSize_) {
                const int index = generator_.Next() % count;
                bool drawn = false;
                for (int earlier : chosen)
                    drawn = drawn || earlier == index;
                if (drawn)
                    continue;
                chosen.push_back(index);
                sample.push_back(data[index]);
            }
            if (!Fit(sample))
                continue;
            int agreeing = 0;
            for (int k = 0; k < count; ++k)
                agreeing += agree[k] = Residual(data[k]) < threshold;
            if (agreeing <= best)
                continue;
            best = agreeing;
            inliers_ = agree;
            const double outside = 1.0 - double(agreeing) / count;
            if (outside < 1e-8)
                break;
            const double needed = std::log(1 - confidence) / std::log(1 - std::pow(1 - outside, sampleSize_));
            if (limit > needed)
                limit = std::floor(needed + 1);
        }
        if (best < sampleSize_)
            return false;
        std::vector<Datum> agreed;
        for (int k = 0; k < count; ++k)
            if (inliers_[k])
                agreed.push_back(data[k]);
        return Fit(agreed);
    }

    const std::vector<char>& Inliers() const { return inliers_; }

private:
    int sampleSize_;
    SampleGenerator generator_;
    std::vector<char> inliers_;
};
