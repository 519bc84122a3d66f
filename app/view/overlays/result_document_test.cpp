/*
 * Tests what an observer hears from the document, and in which order. The fixture attaches a
 * Listener that records each handler call as a word and the current index, and Take hands the
 * record over and empties it. Each expectation therefore covers what was heard since the Take
 * before it.
 */
#include "app/view/overlays/result_document.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Writes down what it hears, with the current item of that moment.
class Listener : public CDocObserver {
public:
    std::vector<std::string> Take() { return std::exchange(heard_, {}); }

private:
    void Hear(const char* what) { heard_.push_back(what + std::to_string(document_->CurrentItem())); }
    void OnItemAdded() override { Hear("added "); }
    void OnItemRemoved() override { Hear("removed "); }
    void OnItemReplaced() override { Hear("replaced "); }
    void OnItemMoved() override { Hear("moved "); }
    void OnCurrentItemChanged() override { Hear("current "); }
    void OnFrameStyleChanged() override { Hear("style "); }
    void OnFrameColorChanged() override { Hear("colour "); }

    std::vector<std::string> heard_;
};

TextItem ItemOf(std::u16string text) {
    TextItem item;
    item.text = std::move(text);
    return item;
}

class ResultDocument : public testing::Test {
protected:
    // Attaching notifies at once, which sets document_ for Hear; nothing has changed yet, so
    // nothing is recorded.
    ResultDocument() { listener.Attach(&document); }

    CResultDoc document;
    Listener listener;
};

TEST_F(ResultDocument, RemovingTellsFirstWhichItemWentAndThenWhichIsCurrent) {
    for (const char16_t* text : {u"a", u"b", u"c"})
        document.AddItem(ItemOf(text));
    EXPECT_THAT(listener.Take(), ElementsAre("added 0", "added 1", "added 2"));
    // Takes the middle item, then the last, then the one that is left, so the current index stays,
    // steps back and ends at -1.
    for (const int index : {1, 1, 0})
        EXPECT_TRUE(document.RemoveItem(index));
    EXPECT_THAT(listener.Take(),
                ElementsAre("removed 1", "current 1", "removed 1", "current 0", "removed 0", "current -1"));
}

TEST_F(ResultDocument, WhatIsRefusedChangesNothingAndTellsNobody) {
    const std::u16string longest(kLongestItemText, u'x');
    ASSERT_TRUE(document.AddItem(ItemOf(longest)));
    // Drops the "added 0" of the item that was accepted.
    listener.Take();
    EXPECT_FALSE(document.AddItem(ItemOf(longest + u"x")));
    EXPECT_FALSE(document.ReplaceItem(ItemOf(longest + u"x"), 0));
    EXPECT_FALSE(document.ReplaceItem(ItemOf(u"a"), 1));
    EXPECT_FALSE(document.RemoveItem(-1));
    // The item already lies at 0, 0, so this is no move.
    EXPECT_FALSE(document.MoveItem(0, 0, 0));
    EXPECT_THAT(listener.Take(), ElementsAre());
    EXPECT_EQ(document.ItemCount(), 1);
    EXPECT_TRUE(document.GetItem(0)->text == longest);
}

TEST_F(ResultDocument, ChangesOfTheFrameWaitForOneNotification) {
    document.SetFrameColor(0xFF);
    document.SetFrameMargins({1, 2, 3, 4});
    document.SetFrameStyle(1);
    EXPECT_THAT(listener.Take(), ElementsAre());
    document.Notify();
    document.SetFrameStyle(1);
    document.Notify();
    // Style comes before colour although it was set last: the order is that of the handler table,
    // not of the calls. The margins have no handler, and the second SetFrameStyle(1) changes
    // nothing, so the second Notify is silent. No item exists, hence -1.
    EXPECT_THAT(listener.Take(), ElementsAre("style -1", "colour -1"));
}

} // namespace
