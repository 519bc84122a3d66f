/*
 * Checks trees of nodes through the messages that programs send: walking, finding, naming, moving
 * and copying. Each test builds a small tree under one container, and most compare the names in
 * the order in which a walk meets them. The last test copies one tree on several threads at once.
 */
#include "skin/engine/test_tree.h"

#include <string>
#include <thread>
#include <vector>

namespace {

class Nodes : public EngineTest {
protected:
    ObjectRef top = ObjectRef::New(kClassContainer);
    std::string visited;

    // Gives the names of the visited nodes in one string. A name that ends in an exclamation mark
    // makes the callback answer 0, which ends the walk.
    std::string Walk(int order) {
        visited.clear();
        NodeWalk walk = {[](ZelObject node, void* user) {
                             auto* names = static_cast<std::string*>(user);
                             names->append(Node::Of(node)->name);
                             return names->back() != '!' ? 1 : 0;
                         },
                         &visited};
        Send(top, kNodeWalk, order, &walk);
        return visited;
    }
};

} // namespace

TEST_F(Nodes, AreWalkedAndFound) {
    Send(top, kNodeSetName, 0, "t");
    ZelObject a = Add(top, kClassContainer, "a");
    Add(a, kClassElement, "b");
    ZelObject inner = Add(a, kClassElement, "Same");
    ZelObject outer = Add(top, kClassElement, "same");
    // A spacer is not a node, so no walk below may show it.
    Add(top, kClassSpacer);
    // Single letters make the order readable. The tree is now t with a and d, and a holds b and c.
    Node::Of(inner)->name = "c";
    Node::Of(outer)->name = "d";
    EXPECT_EQ(Walk(kWalkParentsFirst), "tabcd");
    EXPECT_EQ(Walk(kWalkChildrenFirst), "dcbat");
    EXPECT_EQ(Walk(kWalkChildren), "ad");
    EXPECT_EQ(Walk(kWalkChildrenBackward), "da");
    // The walk has to stop at this node, before its children b and c.
    Node::Of(a)->name = "!";
    EXPECT_EQ(Walk(kWalkParentsFirst), "t!");

    // Both match whatever the case, and the outer one wins because it is the later child of the
    // top.
    Node::Of(inner)->name = Node::Of(outer)->name = "Twin";
    EXPECT_EQ(Send(top, kNodeFind, 1, "tWIN"), outer);
    Node::Of(outer)->name = "";
    EXPECT_EQ(Send(top, kNodeFind, 1, "twin"), inner);
    // Without the deep flag only direct children count, and the remaining twin lies one level
    // down.
    EXPECT_EQ(Send(top, kNodeFind, 0, "twin"), nullptr);
}

TEST_F(Nodes, WalksBearThatNodesGo) {
    for (const char* name : {"a", "b", "c", "d"})
        Add(top, kClassElement, name);
    NodeWalk walk = {[](ZelObject node, void* user) {
                         static_cast<std::string*>(user)->append(Node::Of(node)->name);
                         // At b the list grows at its end, loses an entry already visited, and
                         // loses b itself. The position goes from 1 to 0 and then to -1, so the
                         // next step finds c, and e is still reached.
                         if (Node::Of(node)->name == "b") {
                             ZelObject parent = Send(node, kElementGetParent);
                             Add(parent, kClassElement, "e");
                             Send(Send(parent, kNodeGetChild, 0), kElementMove, nullptr);
                             Send(node, kElementMove, nullptr);
                         }
                         return 1;
                     },
                     &visited};
    Send(top, kNodeWalk, kWalkChildren, &walk);
    EXPECT_EQ(visited, "abcde");
    EXPECT_EQ(Walk(kWalkChildren), "cde");
}

TEST_F(Nodes, NamesAreCutAndCopiedOut) {
    ZelObject node = Add(top, kClassElement, "button");
    char text[40];
    // A size of 4 leaves room for three letters and the zero, while the answer is still the length
    // of the whole name.
    EXPECT_EQ(Send(node, kNodeGetName, 4, text), 6);
    EXPECT_STREQ(text, "but");
    // 29 bytes of ASCII are followed by three letters of two bytes each, 35 in all. The limit of
    // 31 leaves room for exactly one of these letters.
    Send(node, kNodeSetName, 0, "a name of thirty letters and \xC3\xA4\xC3\xA4\xC3\xA4");
    Send(node, kNodeGetName, 0, text);
    EXPECT_STREQ(text, "a name of thirty letters and \xC3\xA4") << "never half a letter";
}

// Programs outside may send any word, also through messages that are handed on.
TEST_F(Nodes, NumbersArriveWhole) {
    ZelObject child = Add(top, kClassElement, "child");
    const auto ask = [&](Message message, intptr_t a, intptr_t b) {
        return Zel0Inter(top, message.group, message.code, a, b);
    };
    // Its low 32 bits are 0, so an index cut to 32 bits would wrongly find the first child.
    constexpr intptr_t kFirstOfTooMany = intptr_t{1} << 32;
    EXPECT_EQ(ask(kContainerGetChild, 0, 0), Word(child));
    EXPECT_EQ(ask(kContainerGetChild, kFirstOfTooMany, 0), 0);
    char name[8] = {};
    // Cut to 32 bits and signed, this size would be -1, and nothing would be copied.
    Zel0Inter(child, kElementGetName.group, kElementGetName.code, UINT32_MAX, intptr_t(Word(name)));
    EXPECT_STREQ(name, "child");
}

TEST_F(Nodes, MovesAndCopies) {
    ZelObject a = Add(top, kClassElement, "a");
    ZelObject b = Add(top, kClassContainer, "b");
    Add(b, kClassElement, "c");
    // Places b before its sibling a; c goes along with its parent.
    Send(b, kElementMove, top, a);
    EXPECT_EQ(Walk(kWalkParentsFirst), "bca");
    Send(b, kElementMove, top, kLastChild);
    EXPECT_EQ(Walk(kWalkParentsFirst), "abc");

    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(top));
    // Renamed after copying, so the copy must still show the old name. The swap lets Walk look at
    // the copy.
    Node::Of(b)->name = "changed";
    std::swap(top, copy);
    EXPECT_EQ(Walk(kWalkParentsFirst), "abc");
    // The parent of a copied child has to be the copied top, not the original one.
    EXPECT_EQ(Send(Send(top, kNodeGetChild, 1), kElementGetParent), top.Get());
}

TEST_F(Nodes, StayWhereTheyAreWhenTheyCannotMove) {
    ZelObject a = Add(top, kClassContainer, "a");
    ZelObject b = Add(a, kClassContainer, "b");
    Add(a, kClassElement, "c");
    ZelObject spacer = Add(a, kClassSpacer);
    // A refused move must answer 0 and leave the order alone. The walk does not show the spacer,
    // so the children of a are counted as well: b, c and the spacer.
    const auto stays = [&](ZelObject node, ZelObject parent, Word position) {
        return !Send(node, kElementMove, parent, position) && Walk(kWalkParentsFirst) == "abc" &&
               Send(a, kNodeChildCount) == 3;
    };
    EXPECT_TRUE(stays(a, a, kLastChild)) << "into itself";
    EXPECT_TRUE(stays(a, b, kLastChild)) << "into its own child";
    // The sibling to insert before is a child of a, not of the top, so there is no such place.
    EXPECT_TRUE(stays(b, top, b)) << "before one that is elsewhere";
    EXPECT_TRUE(stays(spacer, top, b));
    EXPECT_FALSE(Send(b, kContainerInsert, a, kLastChild));
}

// Pictures of a list are made on threads of their own.
TEST_F(Nodes, AreMadeAndCopiedOnOtherThreads) {
    for (int i = 0; i < 10; i++)
        Add(top, kClassElement, "cell");
    std::vector<std::thread> threads;
    // All threads copy the same tree at once and change only their own copies.
    for (int t = 0; t < 4; t++)
        threads.emplace_back([this] {
            for (int i = 0; i < 200; i++) {
                ObjectRef copy = ObjectRef::Take(Zel0CopyObject(top));
                Add(copy, kClassElement, "new");
                // Ten copied cells and the new one. A higher count would mean that something had
                // been added to the original. A failure here ends only the work of this thread.
                ASSERT_EQ(Send(copy, kNodeChildCount), 11);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}
