/*
 * These tests press keys on the focused element and compare the name of the one that has the focus
 * afterwards. All groups and members start as children of one container and are tied together by
 * group names, so tree order gives the order of the stops. For the outer group these are a, b, the
 * inner group and e; for the inner one, c and d. Tab belongs to the outer group and Down to the
 * inner one.
 */
#include "platform/windows/input.h"
#include "skin/engine/elements/focus_group.h"
#include "skin/engine/test_tree.h"

#include <string>

namespace {

class FocusGroups : public EngineTest {
protected:
    FocusGroups() {
        for (const char* name : {"outer", "inner"}) {
            ZelObject group = Add(top, kClassFocusGroup, name);
            Send(group, kFocusSetKey, name[0] == 'o' ? VK_TAB : VK_DOWN);
        }
        Send(Send(top, kContainerFind, 1, "inner"), kElementSetFocusGroupName, 0, "outer");
        Member("a", "outer");
        Member("b", "outer");
        Member("c", "inner");
        Member("d", "inner");
        Member("e", "outer");
    }

    void Member(const char* name, const char* group) {
        Send(Add(top, kClassElement, name), kElementSetFocusGroupName, 0, group);
    }
    ZelObject Named(const char* name) { return Send(top, kContainerFind, 1, name); }

    // Presses a key and answers who has the focus then.
    std::string Press(int key, bool backward = false) {
        KeyRecord record = {top, Input::kKeyDown, static_cast<uint16_t>(key), 0, backward, 2, 0};
        // The key goes to whoever has the focus, so a test sets the focus before its first press.
        ZelObject focus = Zel0GetGValue(kSlotFocus);
        if (!Send(focus, kElementKey, 2, &record))
            return "unhandled";
        focus = Zel0GetGValue(kSlotFocus);
        return focus ? Node::Of(focus)->name : "nobody";
    }

    ObjectRef top = ObjectRef::New(kClassContainer);
};

} // namespace

TEST_F(FocusGroups, GoRoundTheirMembers) {
    Zel0SetGValue(kSlotFocus, Named("a"));
    EXPECT_EQ(Press(VK_TAB), "b");
    EXPECT_EQ(Press(VK_TAB, true), "a");
    // Going back from the first stop wraps round to the last, and the next Tab wraps forward
    // again.
    EXPECT_EQ(Press(VK_TAB, true), "e");
    EXPECT_EQ(Press(VK_TAB), "a");
    Send(Named("b"), kElementSetEnabled, 0);
    EXPECT_EQ(Press(VK_TAB), "c") << "into the inner group";
    EXPECT_EQ(Press(VK_DOWN), "d");
    EXPECT_EQ(Press(VK_DOWN), "c") << "its own key stays inside";
    // No group around the member has this key, so it is passed outwards until the answer is 0.
    EXPECT_EQ(Press(VK_LEFT), "unhandled");
}

TEST_F(FocusGroups, ReturnToTheMemberThatHadTheFocusLast) {
    // Focus on d makes the inner group remember d, and the outer one remember the inner group.
    Zel0SetGValue(kSlotFocus, Named("d"));
    Zel0SetGValue(kSlotFocus, Named("b"));
    EXPECT_EQ(Press(VK_TAB), "d");
    Send(Named("d"), kElementMove, nullptr);
    Zel0SetGValue(kSlotFocus, Named("b"));
    EXPECT_EQ(Press(VK_TAB), "c") << "one that is gone is forgotten";

    char name[8];
    ZelObject group = Named("inner");
    Send(group, kFocusSetDefaultMember, 0, "abcd");
    // Four characters need five bytes with the closing null, so a buffer of 4 is refused and one
    // of 5 answers the length 4.
    EXPECT_EQ(Send(group, kFocusGetDefaultMember, 4, name), -1);
    EXPECT_EQ(Send(group, kFocusGetDefaultMember, 5, name), 4);
    EXPECT_STREQ(name, "abcd");
}

// As layouts have it: the groups lie in one another, their members elsewhere.
TEST_F(FocusGroups, LeadPastInnerGroups) {
    Send(Named("inner"), kElementMove, Named("outer"), kLastChild);
    // With Down the inner group passes Tab on at once. With Tab it handles the key itself, and
    // leads outwards only because d is its last stop and c its first.
    for (int innerKey : {VK_DOWN, VK_TAB}) {
        Send(Named("inner"), kFocusSetKey, innerKey);
        Zel0SetGValue(kSlotFocus, Named("d"));
        EXPECT_EQ(Press(VK_TAB), "e") << innerKey;
        EXPECT_EQ(Press(VK_TAB), "a");
        Zel0SetGValue(kSlotFocus, Named("c"));
        EXPECT_EQ(Press(VK_TAB, true), "b");
    }
}

TEST_F(FocusGroups, GoOnWhereAMemberCannotTakeTheFocus) {
    for (Message leave :
         {Message(kElementSetEnabled), Message(kElementSetVisible), Message(kElementSetTakesFocus)}) {
        Zel0SetGValue(kSlotFocus, Named("d"));
        Zel0SetGValue(kSlotFocus, Named("b"));
        Send(Named("d"), leave, 0);
        EXPECT_EQ(Press(VK_TAB), "c") << "instead of the one that had it last";
        // Restores d for the next round of the loop.
        Send(Named("d"), leave, 1);
    }
    // The reference keeps d alive outside the tree, so the group cannot count on its link having
    // become null.
    const ObjectRef gone = ObjectRef::Keep(Named("d"));
    Zel0SetGValue(kSlotFocus, gone);
    Send(gone, kElementMove, nullptr);
    Zel0SetGValue(kSlotFocus, Named("b"));
    EXPECT_EQ(Press(VK_TAB), "c");

    Zel0SetGValue(kSlotFocus, Named("b"));
    // b is no longer a stop, and one stop, a, lies before it. Forward therefore goes on at index
    // 1, the inner group, and backward at index 0.
    Send(Named("b"), kElementSetTakesFocus, 0);
    EXPECT_EQ(Press(VK_TAB), "c") << "from one that takes none itself";
    Zel0SetGValue(kSlotFocus, Named("b"));
    EXPECT_EQ(Press(VK_TAB, true), "a");
}
