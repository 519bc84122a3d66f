/*
 * Checks how elements, containers and spacers turn values read from a skin file into their fields.
 * A fake file object answers the typed reads with four numbers or with nothing, and hands out a
 * fake text object for strings. Each test goes through Load, which puts the numbers into the
 * shared file, sends kLoadProperty with a tag and returns the object's answer; the test then looks
 * at the fields directly.
 */
#include "skin/engine/containers/spacer.h"
#include "skin/engine/test_tree.h"

#include <optional>
#include <string>

namespace {

struct Numbers {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Numbers&) const = default;
};

// Answers the reads of one property with a value, or with nothing.
struct FakeFile : ZelClass<FakeFile, Tag("file")> {
    struct Text : ZelClass<Text, Tag("txt")> {
        static inline const char* text = "";
        Word Handle(const Call& call) {
            // The size passed in counts the terminator, and the result is the full length even
            // when the copy was cut: "Pipette" with room for 4 leaves "Pip" in the buffer and
            // returns 7. Without a buffer only the length is returned.
            if (call.message != kTextGetA)
                return call.Base();
            std::string_view whole = text;
            if (char* buffer = call.B(kTextGetA))
                buffer[whole.copy(buffer, static_cast<size_t>(call.A(kTextGetA)) - 1)] = 0;
            return whole.size();
        }
    };

    std::optional<Numbers> value;
    ObjectRef string = ObjectRef::New(Tag("txt"));

    Word Handle(const Call& call) {
        // The string is handed out before value is looked at, so an empty value makes the number
        // reads fail but not this one.
        if (call.message == kFileGetString)
            return string;
        if (!value)
            return 0;
        switch (call.message) {
        case kFileReadInteger:
            *call.B(kFileReadInteger) = value->left;
            return 1;
        case kFileReadPoint:
            *call.B(kFileReadPoint) = {value->left, value->top};
            return 1;
        case kFileReadRectangle:
            *call.B(kFileReadRectangle) = {value->left, value->top, value->right, value->bottom};
            return 1;
        }
        return 0;
    }
};

class Properties : public EngineTest {
protected:
    // Text is registered first because creating a FakeFile creates its "txt" object too. For the
    // same reason file is made here and not by a member initializer, which would run before both
    // registrations.
    Properties() {
        FakeFile::Text::Register(0);
        FakeFile::Register(0);
        file = ObjectRef::New(Tag("file"));
    }
    ~Properties() override {
        // The scale is set through the engine's configuration and not on the fixture, so it is put
        // back for the tests that follow. The file goes before its classes are unregistered.
        SetScale(1.0);
        file.Reset();
        FakeFile::Unregister();
        FakeFile::Text::Unregister();
    }

    static void SetScale(double scale) { Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&scale)); }

    int Load(ZelObject object, uint32_t tag, std::optional<Numbers> value) {
        FakeFile::Of(file)->value = value;
        return Send(object, kLoadProperty, tag, file);
    }

    ObjectRef file;
    ObjectRef box = ObjectRef::New(kClassContainer);
    Element* element = Element::Of(box);
    Container* container = Container::Of(box);
};

} // namespace

TEST_F(Properties, LengthsFollowTheScaleOfTheDisplay) {
    // Positions and insets drop the fraction towards zero: 5 * 1.5 = 7.5 gives 7, and -3 * 1.5 =
    // -4.5 gives -4. A spec differs twice: 3 * 0.25 = 0.75 still gives 1 where the position
    // becomes 0, and a negative spec stays as it was read, -3.
    struct Case {
        double scale;
        Numbers value;
        Numbers spec, position, insets;
    } cases[] = {
        {0.25, {3, 0, 7, 8}, {1, 0}, {0, 0}, {0, 0, 1, 2}},
        {1.5, {3, 0, 7, 8}, {4, 0}, {4, 0}, {4, 0, 10, 12}},
        {1.5, {-3, 5, 0, 0}, {-3, 7}, {-4, 7}, {-4, 7, 0, 0}},
    };
    for (const Case& c : cases) {
        SetScale(c.scale);
        EXPECT_TRUE(Load(box, Tag("spec"), c.value) && Load(box, Tag("orig"), c.value) &&
                    Load(box, Tag("bord"), c.value));
        EXPECT_EQ((Numbers{element->spec.cx, element->spec.cy}), c.spec);
        EXPECT_EQ((Numbers{element->position.x, element->position.y}), c.position);
        const RECT& insets = container->insets;
        EXPECT_EQ((Numbers{insets.left, insets.top, insets.right, insets.bottom}), c.insets);
    }
    ObjectRef spacer = ObjectRef::New(kClassSpacer);
    SetScale(1.25);
    Load(spacer, Tag("x"), Numbers{8});
    EXPECT_EQ(Spacer::Of(spacer)->length, 10);
}

TEST_F(Properties, KeepTheirDefaultsWhenNothingCanBeRead) {
    for (uint32_t tag : {Tag("enab"), Tag("wcmd"), Tag("posi"), Tag("cfoc"), Tag("lymd"), Tag("norm")})
        EXPECT_EQ(Load(box, tag, {}), 0);
    EXPECT_TRUE(element->state & kStateEnabled);
    EXPECT_EQ(element->widthMode, kSizeFixed);
    EXPECT_EQ(element->alignment, 1);
    // This read succeeds, but 7 is not taken over as an alignment and the 1 from before stays.
    Load(box, Tag("posi"), Numbers{7});
    EXPECT_EQ(element->alignment, 1);
    Load(box, Tag("enab"), Numbers{0});
    EXPECT_FALSE(element->state & kStateEnabled);
    // Modes 1 and 3 are horizontal and 3 alone wraps; 0 and 2 set neither flag.
    for (int mode : {0, 1, 2, 3}) {
        Load(box, Tag("lymd"), Numbers{mode});
        EXPECT_EQ(container->isHorizontal, mode == 1 || mode == 3);
        EXPECT_EQ(container->wraps, mode == 3);
    }
}

TEST_F(Properties, CursorsHaveNames) {
    FakeFile::Text::text = "sizenwse";
    EXPECT_EQ(Load(box, Tag("curs"), Numbers{1}), 1);
    EXPECT_EQ(element->cursorId, 8);
    // Clears the 8 of the first load, so that the check below can tell an unknown name, which is
    // kept as text, from a known one, which sets the id.
    element->cursorId = -1;
    FakeFile::Text::text = "Pipette";
    EXPECT_EQ(Load(box, Tag("curs"), Numbers{1}), 1);
    EXPECT_EQ(element->cursorId, -1);
    EXPECT_EQ(element->cursorName, "Pipette");
    FakeFile::Text::text = "";
    EXPECT_EQ(Load(box, Tag("curs"), Numbers{1}), 0);
}
