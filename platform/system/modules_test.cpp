/*
 * Loads real modules and looks into them: the platform under a system module's name, and zlib as
 * an ordinary library on the disk. The second test finds zlib by the address of a function, copies
 * its file and loads the copy under another ending.
 */
#include "platform/system/modules.h"

#include "platform/errors.h"
#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>

#include <zlib.h>

TEST(Modules, SystemModulesAreThePlatform) {
    const HMODULE user = LoadLibraryA("user32.dll");
    ASSERT_NE(user, nullptr);
    EXPECT_EQ(GetProcAddress(user, "SetLastError"), reinterpret_cast<PlatformFunction>(&SetLastError));
    EXPECT_EQ(GetProcAddress(user, "NoSuchFunction"), nullptr);
    EXPECT_EQ(GetProcAddress(user, "zlibVersion"), nullptr); // is there, but in another module
    EXPECT_TRUE(FreeLibrary(user));
    // In turn an empty name, an unknown one, a relative path that merely ends in a known name, and
    // an absolute path without a file.
    for (const char16_t* name : {u"", u"other.dll", u"./user32.dll", u"/nowhere/user32.dll"})
        EXPECT_EQ(LoadLibraryW(name), nullptr);
}

TEST(Modules, LoadByPathWithAnyEnding) {
    HMODULE own = nullptr;
    ASSERT_TRUE(GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS,
                                   reinterpret_cast<const void*>(&zlibVersion), &own));
    char16_t path[MAX_PATH];
    const DWORD length = GetModuleFileNameW(own, path, MAX_PATH);
    ASSERT_GT(length, 5u);
    // Room for four characters and the end. The path is now cut, so it is asked for again before
    // use.
    EXPECT_EQ(GetModuleFileNameW(own, path, 5), 5u);
    GetModuleFileNameW(own, path, MAX_PATH);

    TestFolder folder;
    std::filesystem::copy_file(ToHostPath(path), folder.Path() / "copy.fll");
    const HMODULE module = LoadLibraryW((folder / "copy.fll").c_str());
    ASSERT_NE(module, nullptr);
    // zlib is loaded already, but the copy is another file and becomes a module of its own.
    EXPECT_NE(module, own);
    EXPECT_NE(GetProcAddress(module, "zlibVersion"), nullptr);
    GetModuleFileNameW(module, path, MAX_PATH);
    EXPECT_EQ(ToHostPath(path), std::filesystem::canonical(folder.Path() / "copy.fll"));
    EXPECT_TRUE(FreeLibrary(module));

    EXPECT_GT(GetModuleFileNameW(nullptr, path, MAX_PATH), 0u);
    EXPECT_EQ(ToHostPath(path), std::filesystem::canonical("/proc/self/exe"));
}
