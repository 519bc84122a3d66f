// Private: the monitor's colour profile, and the way from sRGB to it.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

struct PlatformDeviceContext;

class MonitorColors {
public:
    // The bytes of a profile; none for a monitor that is taken to be sRGB.
    explicit MonitorColors(std::string profile = {});

    const std::string& Profile() const { return profile_; }
    // False without a profile, or with one that is not of an RGB device.
    bool Converts() const { return transform_ != nullptr; }
    // Pixels of 0xAARRGGBB, in place and on any thread.
    void Convert(std::span<uint32_t> pixels) const;

private:
    std::string profile_;
    std::shared_ptr<void> transform_;
};

// With the profile that the desktop names for its first monitor when this is first asked.
MonitorColors& MainMonitorColors();

// Whether sRGB that is drawn into the context is to be converted now. A printer's colours are left to CUPS.
bool ConvertsColors(const PlatformDeviceContext& context);
