// The object model: classes that modules register, counted objects made of one part for each class of their
// line, and the message, the one way in which they talk. Any thread may call.
//
// The exported calls come first. After them stands ZelClass, which makes a class of a C++ struct:
//
//     constexpr MessageOf<int32_t()> kSpacerLength{17, 1};
//     constexpr MessageOf<bool(int32_t length)> kSpacerSetLength{17, 2};
//
//     struct Spacer : ZelClass<Spacer, Tag("spac"), Tag("elem")> {
//         int32_t length = 0;
//
//         Word Handle(const Call& call) {
//             switch (call.message) {
//             case kSpacerLength:
//                 return length;
//             case kSpacerSetLength:
//                 length = call.A(kSpacerSetLength);
//                 return true;
//             }
//             return call.Base();
//         }
//     };
//
// The module registers it with Spacer::Register(module), and others make and use it by its tag:
//
//     ObjectRef spacer = ObjectRef::New(Tag("spac"));
//     Send(spacer, kSpacerSetLength, 12);
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <cstddef>
#include <new>
#include <type_traits>
#include <utility>

// ---- Names

// Up to four characters as the number whose bytes in memory read them in order, padded with zeros. Names of
// classes, of properties and of chunks in files.
template <size_t size>
consteval uint32_t Tag(const char (&text)[size]) {
    static_assert(size <= 5, "a tag has at most four characters");
    uint32_t tag = 0;
    for (size_t i = 0; i + 1 < size; i++)
        tag |= uint32_t{static_cast<unsigned char>(text[i])} << 8 * i;
    return tag;
}

// The class above all others, which answers 0 to every message. Classes have tags or numbers for names.
constexpr uint32_t kRootClass = 1;

// ---- Exported calls

using ZelObject = struct ZelObjectBody*;
using ClassProcedure = intptr_t (*)(ZelObject object, uint32_t group, uint32_t code, intptr_t a, intptr_t b);

// What a module registers: a writable record that lives as long as the class is registered.
struct ClassRecord {
    size_t recordSize;
    uintptr_t reserved;
    uint32_t parent;
    uint32_t id;
    size_t partSize;
    // Each may be null. Init runs from the root down, destroy from the object's own class up; meanwhile all
    // parts exist and the object answers messages. Copy runs from the root down and answers 0 when it fails.
    // It gets no source when an object separates from the data that it shared with its copy.
    void (*init)(ZelObject object);
    void (*destroy)(ZelObject object);
    int (*copy)(ZelObject source, ZelObject copy);
    ClassProcedure procedure;
    uintptr_t reserved2;
    // The parent's procedure, filled in when both classes are registered. A procedure hands on what it does
    // not know.
    ClassProcedure base;
    // How a part that is a C++ object begins, is copied and ends. All null: a part of plain bytes, which
    // begins as zeros. Only the second null: objects of the class can't be copied.
    void (*construct)(void* part, ZelObject object);
    void (*duplicate)(void* part, const void* source, ZelObject object);
    void (*destruct)(void* part);
    // How many classes lie above it, filled in when the first object is made.
    size_t depth;
};

EXPORTED_C int Zel0InitCore();
EXPORTED_C int Zel0UninitCore();

// `module` is what the module's Zel0Init got, or 0. The parent may come later and from another module.
// Answers 0 when another record holds the id.
EXPORTED_C int Zel0RegisterClass(ClassRecord* record, intptr_t module);
EXPORTED_C int Zel0UnregisterClass(uint32_t id);

// An object with one reference, or null when a class of its line is not registered or memory runs out.
EXPORTED_C ZelObject Zel0CreateObj(uint32_t id);
EXPORTED_C ZelObject Zel0Retain(ZelObject object);
EXPORTED_C void Zel0Release(ZelObject object);
EXPORTED_C int32_t Zel0RetainCount(ZelObject object);

// Sends a message to the procedure of the object's own class; null answers 0.
EXPORTED_C intptr_t Zel0Inter(ZelObject object, uint32_t group, uint32_t code, intptr_t a, intptr_t b);

// The object's part of this class; null when it has none. It stays where it is until the object separates
// from data that it shares.
EXPORTED_C void* Zel0GetObjDataC(const ClassRecord* record, ZelObject object);

// A new object with one reference, or null.
EXPORTED_C ZelObject Zel0CopyObject(ZelObject object);

// Gives the object data of its own before they are changed. Answers 2 when they were shared until now (parts
// fetched before are stale), 1 when they were its own, and 0 when memory ran out.
EXPORTED_C int Zel0CopyOnWrite(ZelObject object);

EXPORTED_C uint32_t Zel0GetType(ZelObject object);
EXPORTED_C int Zel0IsTypeOf(uint32_t id, uint32_t base);

// Loads a shared library and runs its Zel0Init(module); freeing runs its Zel0Uninit. The code of a module
// stays as long as objects of its classes live.
EXPORTED_C HMODULE Zel0LoadModuleDllW(const char16_t* path);
EXPORTED_C void Zel0FreeModuleDll(HMODULE module);

// ---- Messages

// The type of a word that carries nothing: only 0 can be sent.
struct Unused {
    consteval Unused(int zero = 0) {
        if (zero != 0)
            throw "the message takes nothing here";
    }
    consteval Unused(std::nullptr_t) {}
};

class Word;

// A group and a code. Constants of it serve as cases of a switch. Of one that is handed on as it came, or
// picked from a table, nobody knows what it carries.
struct Message {
    using Answer = Word;
    using A = Word;
    using B = Word;

    uint32_t group;
    uint32_t code;
    constexpr operator uint64_t() const { return uint64_t{group} << 32 | code; }
};

// A number travels whole, and an int32_t arrives as an intptr_t: callers outside may send any word, and an
// index of 2^32 is that of no child instead of the first one's.
template <class Type>
using AsSent = std::conditional_t<std::is_same_v<Type, int32_t>, intptr_t, Type>;

// A message that says what it carries: what a and b are, as far as it uses them, and what the answer is.
//
//     constexpr MessageOf<bool(Unused, SIZE* size)> kGetSize{1, 3};
//
// Where one of them differs from case to case, it is a Word and a comment says why.
template <class Signature>
struct MessageOf;
template <class Result, class First, class Second>
struct MessageOf<Result(First, Second)> : Message {
    using Answer = Result;
    using A = AsSent<First>;
    using B = AsSent<Second>;
};
template <class Result, class First>
struct MessageOf<Result(First)> : Message {
    using Answer = Result;
    using A = AsSent<First>;
    using B = Unused;
};
template <class Result>
struct MessageOf<Result()> : Message {
    using Answer = Result;
    using A = Unused;
    using B = Unused;
};

// What travels with a message or as its answer: a number or an address. Numbers and objects become words by
// themselves. Other addresses are words only where somebody writes it, since then nobody checks what they
// are.
class Word {
public:
    constexpr Word() = default;
    template <class Number>
    requires std::is_integral_v<Number> || std::is_enum_v<Number>
    constexpr Word(Number number) : value_(static_cast<intptr_t>(number)) {}
    constexpr Word(std::nullptr_t) {}
    Word(ZelObject object) : value_(reinterpret_cast<intptr_t>(object)) {}
    // What stands for an object, such as an ObjectRef.
    template <class Holder>
    requires(std::is_class_v<Holder> && !std::is_same_v<Holder, Word> &&
             std::is_convertible_v<const Holder&, ZelObject>) Word(const Holder& holder)
        : Word(static_cast<ZelObject>(holder)) {}
    template <class Target>
    explicit Word(Target* address) : value_(reinterpret_cast<intptr_t>(address)) {}

    constexpr operator intptr_t() const { return value_; }
    template <class Target>
    explicit operator Target*() const {
        return reinterpret_cast<Target*>(value_);
    }

    template <class Type>
    Type As() const {
        if constexpr (std::is_same_v<Type, Word>)
            return *this;
        else if constexpr (std::is_same_v<Type, bool>)
            return value_ != 0;
        else if constexpr (std::is_pointer_v<Type>)
            return reinterpret_cast<Type>(value_);
        else if constexpr (!std::is_void_v<Type> && !std::is_same_v<Type, Unused>)
            return static_cast<Type>(value_);
        else
            return Type();
    }

private:
    intptr_t value_ = 0;
};

// What a caller may pass where a message carries a Type. An address is no answer to a question for yes or no.
class YesOrNo {
public:
    template <class Number>
    requires std::is_integral_v<Number>
    constexpr YesOrNo(Number number) : value_(number != 0) {}
    constexpr YesOrNo() = default;
    constexpr operator bool() const { return value_; }

private:
    bool value_ = false;
};
template <class Type>
using Passed = std::conditional_t<std::is_same_v<Type, bool>, YesOrNo, std::type_identity_t<Type>>;

template <class Type>
Word ToWord(Type value) {
    if constexpr (std::is_same_v<Type, Unused>)
        return {};
    else
        return Word(value);
}

// What is left out is 0 or null.
template <class Typed>
typename Typed::Answer Send(ZelObject object, Typed message, Passed<typename Typed::A> a = {},
                            Passed<typename Typed::B> b = {}) {
    const Word answer = Zel0Inter(object, message.group, message.code, ToWord<typename Typed::A>(a),
                                  ToWord<typename Typed::B>(b));
    return answer.As<typename Typed::Answer>();
}

// A message on its way through the classes of the object that got it.
struct Call {
    ZelObject self;
    Message message;
    Word a;
    Word b;
    ClassProcedure base;

    // What a and b are in this message, and its answer where that is an address:
    //
    //     case kGetSize:
    //         if (SIZE* out = call.B(kGetSize))
    //     ...
    //     case kGetName:
    //         return call.Answer(kGetName, name.c_str());
    template <class Typed>
    typename Typed::A A(Typed) const {
        return a.As<typename Typed::A>();
    }
    template <class Typed>
    typename Typed::B B(Typed) const {
        return b.As<typename Typed::B>();
    }
    template <class Typed>
    Word Answer(Typed, Passed<typename Typed::Answer> answer) const {
        return ToWord<typename Typed::Answer>(answer);
    }

    // What the parent class answers.
    Word Base() const { return base(self, message.group, message.code, a, b); }
    Word Base(Word otherA, Word otherB) const {
        return base(self, message.group, message.code, otherA, otherB);
    }
};

// ---- Owners of objects

// One reference to an object. A copy of it is one more reference to the same object.
class ObjectRef {
public:
    ObjectRef() = default;
    // Keeps an object that belongs to somebody else.
    static ObjectRef Keep(ZelObject object) { return ObjectRef(Zel0Retain(object)); }
    // Takes over the reference that a call handed to its caller.
    static ObjectRef Take(ZelObject object) { return ObjectRef(object); }
    static ObjectRef New(uint32_t id) { return ObjectRef(Zel0CreateObj(id)); }

    ObjectRef(const ObjectRef& other) : object_(Zel0Retain(other.object_)) {}
    ObjectRef(ObjectRef&& other) noexcept : object_(other.Release()) {}
    ObjectRef& operator=(ObjectRef other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~ObjectRef() { Zel0Release(object_); }

    operator ZelObject() const { return object_; }
    ZelObject Get() const { return object_; }
    // Hands the reference to the caller.
    ZelObject Release() { return std::exchange(object_, nullptr); }
    void Reset() { Zel0Release(Release()); }

private:
    explicit ObjectRef(ZelObject object) : object_(object) {}
    ZelObject object_ = nullptr;
};

// The same for a part that belongs to its owner alone: a copy of the owner gets a copy of the object.
class OwnObject : public ObjectRef {
public:
    OwnObject() = default;
    OwnObject(ObjectRef object) : ObjectRef(std::move(object)) {}
    OwnObject(const OwnObject& other) : ObjectRef(Take(Zel0CopyObject(other))) {}
    OwnObject(OwnObject&&) noexcept = default;
    OwnObject& operator=(OwnObject other) noexcept {
        ObjectRef::operator=(std::move(other));
        return *this;
    }
};

// ---- Classes

// The base of a struct that is one class's part of its objects. The struct needs
//
//     Word Handle(const Call& call);      answers messages, and call.Base() for those that it does not know
//
// and may have
//
//     void OnCreate();                    after all parts of a new object are constructed, from the root down
//     void OnCopy(ZelObject source);      after all parts of a copy are copy-constructed, from the root down
//     void OnDestroy();                   before any part is destructed, from the object's own class up
//
// Messages are sent and taken in these three, never in constructors and destructors. The members' own copying
// is the copy of the part. Where a copy should start afresh, write a copy constructor; with a deleted one,
// objects of the class and of those below it can't be copied.
//
// With `static constexpr bool kCopiesShare = true`, a copy shares the data until one of both writes. Then
// `self` is null (call.self holds), and every change goes through Writable(call.self).
template <class Part, uint32_t id, uint32_t parent = kRootClass>
class ZelClass {
public:
    static constexpr uint32_t kId = id;

    static int Register(intptr_t module) { return Zel0RegisterClass(&record_, module); }
    static void Unregister() { Zel0UnregisterClass(id); }

    // The part of an object; null when it is not of this class.
    static Part* Of(ZelObject object) { return static_cast<Part*>(Zel0GetObjDataC(&record_, object)); }
    static Part* Writable(ZelObject object) { return Zel0CopyOnWrite(object) ? Of(object) : nullptr; }

    // The object that this is a part of.
    ZelObject self = nullptr;

    // What the parent class answers to a message, whatever this class and those below it make of it.
    template <class Typed>
    typename Typed::Answer Inherited(Typed message, Passed<typename Typed::A> a = {},
                                     Passed<typename Typed::B> b = {}) const {
        const Word answer = record_.base(self, message.group, message.code, ToWord<typename Typed::A>(a),
                                         ToWord<typename Typed::B>(b));
        return answer.As<typename Typed::Answer>();
    }

private:
    static constexpr bool CopiesShare() {
        if constexpr (requires { Part::kCopiesShare; })
            return Part::kCopiesShare;
        return false;
    }

    static void SetSelf(Part* part, ZelObject object) { part->self = CopiesShare() ? nullptr : object; }

    static void Construct(void* part, ZelObject object) { SetSelf(new (part) Part, object); }

    static void Duplicate(void* part, const void* source, ZelObject object) {
        if constexpr (std::is_copy_constructible_v<Part>)
            SetSelf(new (part) Part(*static_cast<const Part*>(source)), object);
    }

    static void Destruct(void* part) { static_cast<Part*>(part)->~Part(); }

    static void Init(ZelObject object) {
        if constexpr (requires(Part & part) { part.OnCreate(); })
            Of(object)->OnCreate();
    }

    static void Destroy(ZelObject object) {
        if constexpr (requires(Part & part) { part.OnDestroy(); })
            Of(object)->OnDestroy();
    }

    static int Copy(ZelObject source, ZelObject copy) {
        if (!source || CopiesShare())
            return 1;
        if (!Zel0CopyOnWrite(copy))
            return 0;
        if constexpr (requires(Part & part) { part.OnCopy(source); })
            Of(copy)->OnCopy(source);
        return 1;
    }

    static intptr_t Procedure(ZelObject object, uint32_t group, uint32_t code, intptr_t a, intptr_t b) {
        Part* part = Of(object);
        return part ? part->Handle(Call{object, {group, code}, a, b, record_.base}) : Word();
    }

    static constexpr ClassRecord MakeRecord() {
        static_assert(alignof(Part) <= 16);
        ClassRecord record = {};
        record.recordSize = sizeof(ClassRecord);
        record.parent = parent;
        record.id = id;
        record.partSize = sizeof(Part);
        record.init = Init;
        record.destroy = Destroy;
        record.copy = Copy;
        record.procedure = Procedure;
        record.construct = Construct;
        record.duplicate = std::is_copy_constructible_v<Part> ? Duplicate : nullptr;
        record.destruct = Destruct;
        return record;
    }

    static inline constinit ClassRecord record_ = MakeRecord();
};

// The classes of a library, registered in this order by its first start and unregistered by its last stop.
template <class... Classes>
class ClassList {
public:
    // Both answer how often the library is started now.
    int Start(intptr_t module) {
        if (++starts_ == 1)
            (Classes::Register(module), ...);
        return starts_;
    }
    int Stop() {
        if (starts_ > 0 && --starts_ == 0)
            (Classes::Unregister(), ...);
        return starts_;
    }

private:
    int starts_ = 0;
};
