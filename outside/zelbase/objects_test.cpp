/*
 * Checks the object model with small classes that log or count what happens to them. The Objects
 * fixture registers four of them before each of its tests and unregisters them afterwards; two
 * more are registered inside the tests that use them. Callbacks and handlers append to the global
 * events, so comparing it with an expected list checks the order of calls along the whole class
 * line.
 */
#include "outside/zelbase/zelbase.h"

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <vector>

namespace {

constexpr MessageOf<const char*()> kGetName{1, 1};
constexpr MessageOf<bool(const char* name)> kSetName{1, 2};
constexpr MessageOf<void()> kDescribe{1, 0x80000003};
constexpr MessageOf<int32_t(int32_t number, const char** out)> kUnknown{9, 9};

// Only what a message carries can be sent with it.
template <class Known, class... Words>
concept Takes = requires(Known message, Words... words) {
    Send(nullptr, message, words...);
};
using SetName = decltype(kSetName);
// A word left out becomes null. The second word of this message is Unused, so an object there is
// refused.
static_assert(Takes<SetName, const char*> && Takes<SetName, char*> && Takes<SetName>);
static_assert(!Takes<SetName, const int*> && !Takes<SetName, int> && !Takes<SetName, const char*, ZelObject>);
// A bool travels as YesOrNo, which takes integers but no addresses. An untyped Message takes a
// Word, whose constructor from other pointers is explicit.
static_assert(Takes<MessageOf<void(bool)>, int> && !Takes<MessageOf<void(bool)>, ZelObject>);
static_assert(Takes<Message, ZelObject, int> && !Takes<Message, const char*>);

std::vector<std::string> events;

struct Named : ZelClass<Named, Tag("name")> {
    std::string name = "nobody";

    void OnCreate() {
        events.push_back("create named");
        // The message goes to the procedure of the object's own class, not straight to this part,
        // so in a prnt object Parent::Handle gets it first.
        Send(self, kDescribe);
    }
    void OnCopy(ZelObject source) {
        events.push_back("copy named " + Of(source)->name);
        Send(self, kDescribe);
    }
    // The count is set to 1 << 30 before this runs, so a retain and release moves it up and back
    // without the step from 1 to 0 that would start Destroy again.
    void OnDestroy() {
        events.push_back("destroy named");
        // Being retained while it goes must not end it twice.
        ObjectRef::Keep(self);
        Send(self, kDescribe);
    }

    Word Handle(const Call& call) {
        switch (call.message) {
        case kGetName:
            return call.Answer(kGetName, name.c_str());
        case kSetName:
            name = call.A(kSetName);
            return 1;
        case kDescribe:
            events.push_back("a named one");
            return 1;
        }
        return call.Base();
    }
};

struct Parent : ZelClass<Parent, Tag("prnt"), Tag("name")> {
    // A copy of the parent gets its own copy of child, while friendly in both refers to the same
    // object and only gains a reference.
    OwnObject child;
    ObjectRef friendly;

    void OnCreate() { events.push_back("create parent"); }
    void OnDestroy() { events.push_back("destroy parent"); }

    Word Handle(const Call& call) {
        switch (call.message) {
        case kDescribe:
            events.push_back("a parent");
            return call.Base();
        }
        return call.Base();
    }
};

struct Unique : ZelClass<Unique, Tag("uniq"), Tag("name")> {
    // The unique_ptr takes away the copy constructor, so the record has no duplicate and
    // Zel0CopyOnWrite answers 0.
    std::unique_ptr<int> only;
    Word Handle(const Call& call) { return call.Base(); }
};

struct Picture : ZelClass<Picture, 300> {
    static constexpr bool kCopiesShare = true;
    // Counts parts, not objects: two objects that share one block add up to 1.
    static inline int alive = 0;
    std::string pixels = "a block of pixels that nobody wants to copy for nothing";

    Picture() { alive++; }
    Picture(const Picture& other) : ZelClass(other), pixels(other.pixels) { alive++; }
    ~Picture() { alive--; }

    Word Handle(const Call& call) {
        switch (call.message) {
        case kGetName:
            return call.Answer(kGetName, pixels.c_str());
        case kSetName:
            // After the separation, this still points into the old block, which the other object
            // may be using. The write therefore has to go through the pointer that Writable
            // returns.
            Writable(call.self)->pixels = call.A(kSetName);
            return 1;
        }
        return call.Base();
    }
};

class Objects : public testing::Test {
protected:
    void SetUp() override {
        Parent::Register(0); // before its parent class
        Unique::Register(0);
        Picture::Register(0);
        EXPECT_EQ(Zel0CreateObj(Tag("prnt")), nullptr);
        Named::Register(0);
        events.clear();
    }
    void TearDown() override {
        Named::Unregister();
        Parent::Unregister();
        Unique::Unregister();
        Picture::Unregister();
    }
};

} // namespace

TEST(Tags, ReadInOrderInMemory) {
    constexpr uint32_t tag = Tag("elem");
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(&tag), 4), "elem");
    static_assert(Tag("ab") == ('a' | 'b' << 8) && Tag("") == 0);
}

TEST_F(Objects, LiveFromTheRootDownAndGoFromTheirOwnClassUp) {
    Zel0Release(Zel0CreateObj(Tag("prnt")));
    // Init runs from the root down, so Named comes first, and its kDescribe passes through Parent
    // and on to Named. Destroy runs the other way, and Parent still answers after its own
    // OnDestroy because no part has been destructed yet.
    std::vector<std::string> expected = {"create named",   "a parent",      "a named one", "create parent",
                                         "destroy parent", "destroy named", "a parent",    "a named one"};
    EXPECT_EQ(events, expected);
}

TEST_F(Objects, AnswerMessages) {
    ObjectRef object = ObjectRef::New(Tag("prnt"));
    EXPECT_EQ(Zel0RetainCount(object), 1);
    EXPECT_TRUE(Send(object, kSetName, "Ada"));
    const char* name = Send(object, kGetName);
    EXPECT_STREQ(name, "Ada");
    EXPECT_EQ(Send(object, kUnknown, 5, &name), 0);
    EXPECT_FALSE(Send(nullptr, kSetName, "x"));
    EXPECT_EQ(Named::Of(object)->self, object.Get());
    EXPECT_EQ(Picture::Of(object), nullptr);
    EXPECT_EQ(Zel0GetType(object), Tag("prnt"));
    EXPECT_TRUE(Zel0IsTypeOf(Tag("prnt"), Tag("name")));
    EXPECT_TRUE(Zel0IsTypeOf(Tag("prnt"), kRootClass));
    EXPECT_FALSE(Zel0IsTypeOf(Tag("name"), Tag("prnt")));
}

TEST_F(Objects, CopiesOwnWhatTheirMembersOwn) {
    ObjectRef object = ObjectRef::New(Tag("prnt"));
    Parent* parent = Parent::Of(object);
    parent->child = ObjectRef::New(Tag("name"));
    parent->friendly = parent->child;
    Send(object, kSetName, "Ada");
    Send(parent->child, kSetName, "Byron");
    events.clear();

    // Named's copy callback separates the data first, which copy-constructs all parts. Copying the
    // child member there runs a whole Zel0CopyObject for Byron, so his events come before OnCopy
    // of the outer object, whose kDescribe then goes through both classes.
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(object));
    std::vector<std::string> expected = {"copy named Byron", "a named one", "copy named Ada", "a parent",
                                         "a named one"};
    EXPECT_EQ(events, expected);
    EXPECT_EQ(Parent::Of(object), parent) << "the source stays where it was";
    Send(copy, kSetName, "Eve");
    EXPECT_EQ(Named::Of(object)->name, "Ada");
    Parent* other = Parent::Of(copy);
    EXPECT_EQ(other->friendly.Get(), parent->friendly.Get());
    EXPECT_NE(other->child.Get(), parent->child.Get());
    EXPECT_STREQ(Send(other->child, kGetName), "Byron");
    // The three references are child and friendly of the source and friendly of the copy.
    EXPECT_EQ(Zel0RetainCount(parent->child), 3);
}

TEST_F(Objects, WithoutACopyConstructorRefuseToBeCopied) {
    ObjectRef object = ObjectRef::New(Tag("uniq"));
    // The copy fails when Named's callback asks for separate data. Ending it only gives up its
    // share of the block, so the source keeps its parts.
    EXPECT_EQ(Zel0CopyObject(object), nullptr);
    EXPECT_EQ(Zel0RetainCount(object), 1);
}

TEST_F(Objects, ShareDataUntilOneOfThemWrites) {
    for (bool sourceWrites : {true, false}) {
        ObjectRef source = ObjectRef::New(300);
        ObjectRef copy = ObjectRef::Take(Zel0CopyObject(source));
        // The copy callback of a sharing class returns without separating, so both objects still
        // have the same part.
        EXPECT_EQ(Picture::alive, 1);
        EXPECT_EQ(Picture::Of(source), Picture::Of(copy));
        Send(sourceWrites ? source : copy, kSetName, "changed");
        EXPECT_EQ(Picture::alive, 2);
        EXPECT_STRNE(Send(sourceWrites ? copy : source, kGetName), "changed");
        EXPECT_EQ(Zel0CopyOnWrite(source), 1);

        // The block of copy now has two owners. Resetting copy leaves another as the only one, so
        // no Picture ends and another may write without a new block.
        ObjectRef another = ObjectRef::Take(Zel0CopyObject(copy));
        copy.Reset();
        EXPECT_EQ(Picture::alive, 2);
        EXPECT_EQ(Zel0CopyOnWrite(another), 1);
    }
    EXPECT_EQ(Picture::alive, 0);
}

// A class made of nothing but a record: its part is plain bytes, and its callbacks copy what they own.
namespace {

ClassRecord plain;
int destroyed = 0;
int copyAnswer = 1;

int& OwnedNumber(ZelObject object) {
    return **static_cast<int**>(Zel0GetObjDataC(&plain, object));
}

} // namespace

TEST_F(Objects, OfAPlainRecordCopyThroughItsCallbacks) {
    // With construct, duplicate and destruct left null, the part begins as zeros and is copied
    // byte by byte when data separate.
    plain = {};
    plain.parent = kRootClass;
    plain.id = Tag("raw");
    plain.partSize = sizeof(int*);
    plain.init = [](ZelObject object) {
        EXPECT_EQ(*static_cast<int**>(Zel0GetObjDataC(&plain, object)), nullptr);
        *static_cast<int**>(Zel0GetObjDataC(&plain, object)) = new int(7);
    };
    plain.destroy = [](ZelObject object) {
        destroyed++;
        delete &OwnedNumber(object);
    };
    plain.procedure = [](ZelObject object, uint32_t, uint32_t code, intptr_t a, intptr_t) -> intptr_t {
        return code ? OwnedNumber(object) = static_cast<int>(a) : OwnedNumber(object);
    };
    plain.copy = [](ZelObject source, ZelObject copy) {
        if (!source || !copyAnswer)
            return copyAnswer;
        // Separating copies the pointer itself, so for a moment both parts point to the same int.
        // The next line gives the copy its own; without the separation it would overwrite the
        // pointer in the source's block.
        Zel0CopyOnWrite(copy);
        *static_cast<int**>(Zel0GetObjDataC(&plain, copy)) = new int(OwnedNumber(source));
        return 1;
    };
    ASSERT_EQ(Zel0RegisterClass(&plain, 0), 1);
    ZelObject source = Zel0CreateObj(Tag("raw"));
    ZelObject copy = Zel0CopyObject(source);
    Zel0Inter(source, 1, 1, 5, 0);
    EXPECT_EQ(Zel0Inter(copy, 1, 0, 0, 0), 7);
    Zel0Release(copy);
    copyAnswer = 0;
    // The refused copy still shares the block with the source, so ending it skips the destroy
    // callbacks and the int is deleted only once.
    EXPECT_EQ(Zel0CopyObject(source), nullptr);
    EXPECT_EQ(destroyed, 1) << "the source still owns its data";
    Zel0Release(source);
    EXPECT_EQ(destroyed, 2);
    Zel0UnregisterClass(Tag("raw"));
}

TEST_F(Objects, OutliveTheRegistrationOfTheirClass) {
    ObjectRef object = ObjectRef::New(Tag("prnt"));
    // The object keeps the class line it was made with, so it goes on answering, while a new one
    // needs every class of the line registered.
    Named::Unregister();
    EXPECT_EQ(Zel0CreateObj(Tag("prnt")), nullptr);
    EXPECT_TRUE(Send(object, kSetName, "late"));
    Named::Register(0);
    EXPECT_TRUE(ObjectRef::New(Tag("prnt")));
    // It has a record of its own under the id that Named holds, and that is what makes Register
    // answer 0.
    struct Impostor : ZelClass<Impostor, Tag("name")> {
        Word Handle(const Call& call) { return call.Base(); }
    };
    testing::internal::CaptureStderr();
    EXPECT_EQ(Impostor::Register(0), 0) << "the id is taken";
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("'name'"));
}
