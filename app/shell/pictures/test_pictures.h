// For tests: the program's modules and texts without its windows, and pictures to look at.
#pragma once

#include "app/shell/base/strings.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/shell/windows/application.h"
#include "outside/zelsys/zelsys.h"
#include "platform/kernel/test_folder.h"
#include "platform/numbers.h"
#include "skin/engine/engine.h"

#include <gtest/gtest.h>

class PictureTest : public testing::Test {
protected:
    PictureTest() {
        setenv("XDG_DATA_HOME", folder.Path().c_str(), 1); // for the cache
        app_.InitInstance();
        LoadStringTable(ObjectRef::Take(Send(app_.ResourceSet(), kResourcesOpenLayout, 0, u"stringRes.vui")));
    }
    ~PictureTest() override {
        ReleaseStringTable();
        app_.ExitInstance();
    }

    // Runs other programs in the test's folder.
    void Shell(const std::string& command) const {
        ASSERT_TRUE(RunCommand("cd " + folder.File("") + " && " + command)) << command;
    }
    std::string Output(const std::string& command) const {
        Shell(command + " > output");
        return folder.Read("output");
    }

    // Blue, green and red of all pixels, from the top.
    static std::string PixelsOf(ZelObject picture) {
        const HeapDib dib = CreateDibFromPicture(picture);
        const std::string pixels = PixelsOfDib(dib);
        zelHeapFree(nullptr, dib);
        return pixels;
    }
    static std::string PixelsOfDib(HeapDib dib) {
        const SIZE size = DibSize(dib);
        const auto* start = static_cast<const char*>(zelHeapLock(nullptr, dib, 0));
        std::string pixels;
        for (int y = size.cy - 1; y >= 0; --y)
            pixels.append(start + sizeof(BITMAPINFOHEADER) + RowStride(size.cx) * y, 3 * size.cx);
        return pixels;
    }
    // The same as another program sees them.
    std::string SeenByMagick(const std::string& arguments) const {
        return Output("convert " + arguments + " -depth 8 bgr:-");
    }
    static double MeanDifference(const std::string& a, const std::string& b) {
        if (a.size() != b.size() || a.empty())
            return 255;
        double sum = 0;
        for (size_t i = 0; i < a.size(); ++i)
            sum += std::abs(uint8_t(a[i]) - uint8_t(b[i]));
        return sum / a.size();
    }

    const TestFolder folder;

private:
    CSkinAppBase app_;
};
