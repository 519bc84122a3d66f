/*
 * Loads two module libraries and works with objects whose class line crosses them, since the book
 * class has its parent in the shelf module. UseShelf is the workload of both tests: two threads
 * run it at once in the first, and it runs after each reload in the second. A book can be made
 * only while both modules are loaded.
 */
#include "outside/zelbase/test_modules/messages.h"

#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>

namespace {

HMODULE Load(const char* name) {
    std::string path = std::string(TEST_MODULES) + "/" + name;
    return Zel0LoadModuleDllW(std::u16string(path.begin(), path.end()).c_str());
}

// Builds a shelf with books, talks to them, copies the shelf and lets both go.
void UseShelf(int round) {
    ObjectRef shelf = ObjectRef::New(Tag("thng"));
    std::string title = "Volume " + std::to_string(round);
    for (int i = 0; i < 5; i++) {
        ObjectRef book = ObjectRef::New(Tag("book"));
        ASSERT_TRUE(Send(book, kSetTitle, title.c_str()));
        Send(shelf, kPutOn, book.Get());
        ASSERT_EQ(Send(book, kGetTitle), "Book: " + title);
        ASSERT_EQ(Send(book, kWhoHolds), shelf.Get());
    }
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(shelf));
    Send(copy, kPutOn, ObjectRef::New(Tag("thng")).Get());
    // The count takes in the shelf itself: 1 + 5 books = 6. The copy got 5 books of its own and
    // then one more thing, so it answers 7 even after the first shelf has gone.
    ASSERT_EQ(Send(shelf, kCount), 6);
    shelf.Reset();
    ASSERT_EQ(Send(copy, kCount), 7);
}

} // namespace

TEST(Modules, ObjectsOfTwoModulesTalkWhileOtherThreadsMakeMore) {
    HMODULE books = Load("zelbase_book.dll");
    ASSERT_TRUE(books);
    EXPECT_EQ(Zel0CreateObj(Tag("book")), nullptr) << "the parent is not there yet";
    HMODULE shelves = Load("zelbase_shelf.dll");
    ASSERT_TRUE(shelves);

    ObjectRef shared = ObjectRef::New(Tag("book"));
    std::atomic<bool> done{false};
    std::thread loader([&] {
        for (int round = 0; !done; round++) {
            UseShelf(round);
            // The temporary retains and at once releases, so both threads work on one counter,
            // which has to be back at 1 after the join.
            ObjectRef::Keep(shared);
        }
    });
    for (int round = 0; round < 3000; round++) {
        UseShelf(-round);
        ObjectRef::Keep(shared);
        EXPECT_TRUE(Zel0IsTypeOf(Zel0GetType(shared), Tag("thng")));
    }
    done = true;
    loader.join();
    EXPECT_EQ(Zel0RetainCount(shared), 1);
    shared.Reset();

    // An object that outlives its modules still works.
    ObjectRef late = ObjectRef::New(Tag("book"));
    // Freeing unregisters the classes, so no new book can be made, while late still needs the code
    // of both modules.
    Zel0FreeModuleDll(books);
    Zel0FreeModuleDll(shelves);
    EXPECT_EQ(Zel0CreateObj(Tag("book")), nullptr);
    Send(late, kSetTitle, "Late");
    EXPECT_STREQ(Send(late, kGetTitle), "Book: Late");
}

TEST(Modules, ComeAndGoAgain) {
    for (int round = 0; round < 3; round++) {
        HMODULE shelves = Load("zelbase_shelf.dll");
        HMODULE books = Load("zelbase_book.dll");
        ASSERT_TRUE(shelves && books);
        UseShelf(round);
        Zel0FreeModuleDll(shelves);
        Zel0FreeModuleDll(books);
    }
    EXPECT_EQ(Load("no_such_module.dll"), nullptr);
    EXPECT_EQ(Zel0LoadModuleDllW(u"relative.dll"), nullptr);
}
