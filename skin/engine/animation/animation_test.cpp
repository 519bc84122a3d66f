/*
 * Drives timelines, animations and fades by sending them messages and checks what they answer.
 * Tests that need exact times set the tick count and step the animation themselves, while one lets
 * the real timer run and dispatches its messages until the animation ends. The fixture starts the
 * time at 1000 ms and holds a root container that the tests hang their elements in.
 */
#include "platform/system/clock.h"
#include "platform/windows/messages.h"
#include "skin/engine/animation/animation.h"
#include "skin/engine/animation/fades.h"
#include "skin/engine/animation/keyframe_animation.h"
#include "skin/engine/animation/timeline.h"
#include "skin/engine/test_files.h"
#include "skin/engine/test_tree.h"
#include "skin/surface/images/images.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class AnimationTest : public EngineTest {
protected:
    AnimationTest() {
        Zel0InitImage();
        TestStream::Register(0);
        At(1000);
        root_ = ObjectRef::New(kClassContainer);
    }
    ~AnimationTest() override {
        // Released by hand, because a member goes only after the body of the destructor, when
        // images and streams are already shut down.
        root_.Reset();
        SetTickCountForTests(0);
        TestStream::Unregister();
        Zel0UninitImage();
    }

    // Milliseconds.
    static void At(uint64_t time) { SetTickCountForTests(time); }
    // Steps directly, without timer or message, so that the animation sees exactly this time.
    static void TickAt(ZelObject animation, uint64_t time) {
        At(time);
        Animation::Of(animation)->Tick();
    }

    ObjectRef root_;
};

float Seconds(ZelObject animation) {
    float time = 0;
    Send(animation, kAnimationGetTime, &time);
    return time;
}

// Keyframes go in out of order and two share the time 0.5. Sorted, they are data 1 at 0, data 0
// and 2 at 0.5, and data 3 at 1, with equal times in order of insertion.
TEST_F(AnimationTest, TimelinesFindTheKeyframesAround) {
    ObjectRef timeline = ObjectRef::New(kClassFloatValue);
    int freed = 0;
    int data[] = {0, 1, 2, 3};
    // A lambda that becomes a plain function pointer can't capture, so it reaches the counter
    // through a static pointer.
    static int* counter;
    counter = &freed;
    const float times[] = {0.5f, 0, 0.5f, 1};
    for (int i = 0; i < 4; i++) {
        KeyframeDescription keyframe = {&data[i], times[i], [](void*) { ++*counter; }, nullptr};
        Send(timeline, kTimelineInsert, &keyframe);
    }
    KeyframeDescription found = {};
    float at = 0.5f;
    // Looking back includes the time itself and finds the later of the two at 0.5. Looking ahead
    // leaves the time out, so it finds the one at 1, and from 1 onwards nothing.
    EXPECT_EQ(Send(timeline, kTimelineGetBefore, &at, &found), 1);
    EXPECT_EQ(found.data, &data[2]);
    EXPECT_EQ(Send(timeline, kTimelineGetAfter, &at, &found), 1);
    EXPECT_EQ(found.data, &data[3]);
    at = 1;
    EXPECT_EQ(Send(timeline, kTimelineGetAfter, &at, &found), 0);
    EXPECT_EQ(Send(timeline, kTimelineRun, AnimationEvent::kStep, &at), -1);
    // The answer is the number of keyframes left: an index past the end removes nothing, index 0
    // removes one of the four.
    EXPECT_EQ(Send(timeline, kTimelineRemove, 7), 4);
    EXPECT_EQ(Send(timeline, kTimelineRemove, 0), 3);
    // A copied keyframe comes without its data. The four calls counted below are therefore one
    // from the removal and three from the end of the first timeline, with none from the copy.
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(timeline));
    EXPECT_EQ(Send(copy, kTimelineGetKeyframe, 0, &found), 1);
    EXPECT_EQ(found.data, nullptr);
    timeline.Reset();
    copy.Reset();
    EXPECT_EQ(freed, 4);
}

TEST_F(AnimationTest, RunsForwardBackwardAndThereAndBack) {
    struct Case {
        int mode;
        uint32_t repeat;
        std::vector<float> times; // at 0, 300, 700 and 1100 ms of cycles of half a second
        bool isRunning;
    };
    // A repeat of 0 goes on without end: 1100 ms is 0.1 s into the third cycle. In mode 2 a repeat
    // covers both ways, so 700 ms is 0.2 s into the way back, at 0.5 - 0.2 = 0.3. With one repeat
    // 1100 ms lies past the end at 0, with two it is 0.1 s into the second trip.
    const Case cases[] = {
        {0, 1, {0, 0.3f, 0.5f, 0.5f}, false}, {0, 0, {0, 0.3f, 0.2f, 0.1f}, true},
        {1, 1, {0.5f, 0.2f, 0, 0}, false},    {2, 1, {0, 0.3f, 0.3f, 0}, false},
        {2, 2, {0, 0.3f, 0.3f, 0.1f}, true},
    };
    for (const Case& each : cases) {
        ZelObject animation = Add(root_, kClassAnimation);
        const float duration = 0.5f;
        Send(animation, kAnimationSetDuration, &duration);
        Send(animation, kAnimationSetMode, each.mode);
        Send(animation, kAnimationSetRepeat, each.repeat);
        At(1000);
        Send(animation, kAnimationStart);
        std::vector<float> times = {Seconds(animation)};
        for (uint64_t time : {1300, 1700, 2100}) {
            TickAt(animation, time);
            times.push_back(Seconds(animation));
        }
        EXPECT_THAT(times, testing::Pointwise(testing::FloatNear(1e-5f), each.times))
            << each.mode << " " << each.repeat;
        EXPECT_EQ(Send(animation, kAnimationIsRunning), each.isRunning);
        Send(animation, kAnimationStop);
    }
}

TEST_F(AnimationTest, EasingFollowsItsPoints) {
    ZelObject animation = Add(root_, kClassAnimation);
    ZelObject values = Send(animation, kAnimationGetValue, 0);
    // With a span of 1, a time is also its share of the way, so the answers can be read as points
    // on the curve.
    const float span = 1;
    Send(values, kTimelineSetSpan, &span);
    auto eased = [&](float time) {
        Send(values, kTimelineEase, &time);
        return time;
    };
    // The default points lie on the straight line from start to end, which changes nothing.
    EXPECT_EQ(eased(0.25f), 0.25f);
    // Since y points downwards, 100 keeps the first point at the starting value and 0 keeps the
    // second at the final one. The curve is slow at both ends, and as 42 and 58 mirror each other
    // it passes through the middle.
    POINT slow = {42, 100}, end = {58, 0};
    Send(animation, kAnimationSetFirstPoint, &slow);
    Send(animation, kAnimationSetSecondPoint, &end);
    EXPECT_NEAR(eased(0.5f), 0.5f, 0.005);
    EXPECT_LT(eased(0.2f), 0.12f);
    EXPECT_GT(eased(0.8f), 0.88f);
    slow = {0, 0}; // also when the curve was built before
    Send(animation, kAnimationSetFirstPoint, &slow);
    EXPECT_GT(eased(0.2f), 0.3f);
}

// Whoever hears of an animation may stop it, start it again, or let go of it.
TEST_F(AnimationTest, HandlersStopAndRestartIt) {
    struct Handler {
        uint32_t code;
        bool stops, starts;
        int calls = 0;
    };
    for (uint32_t options : {0u, kAnimationRestarts, kAnimationRestarts | kAnimationFinishes})
        for (uint32_t code : {kNotifyAnimationStarted, kNotifyAnimationStep, kNotifyAnimationAfterStep,
                              kNotifyAnimationStopped, kNotifyAnimationFinished})
            for (int action : {1, 2, 3}) {
                SCOPED_TRACE(testing::Message() << options << " " << code << " " << action);
                // Action 1 stops, 2 starts, and 3 stops and then starts again within the same
                // call.
                Handler handler = {code, (action & 1) != 0, (action & 2) != 0};
                ObjectRef animation = ObjectRef::New(kClassKeyframeAnimation);
                Send(animation, kAnimationSetOptions, options);
                Send(
                    animation, kElementSetHandler,
                    +[](ZelObject self, uint32_t heard, intptr_t, intptr_t user) -> intptr_t {
                        auto* wish = reinterpret_cast<Handler*>(user);
                        if (heard != wish->code)
                            return 0;
                        wish->calls++;
                        if (wish->stops)
                            Send(self, kAnimationStop, 1);
                        if (wish->starts)
                            Send(self, kAnimationStart);
                        return 0;
                    },
                    Word(&handler));
                At(1000);
                Send(animation, kAnimationStart);
                for (uint64_t time : {1100, 1500, 1600})
                    TickAt(animation, time);
                Send(animation, kAnimationStop, 1);
                EXPECT_GT(handler.calls, 0);
                // The exact number depends on options and code. The upper bound catches a start
                // and a stop that keep calling each other.
                EXPECT_LT(handler.calls, 20);
                // A handler that starts the animation when it hears of an end does so after the
                // last stop as well, so the animation may still be running then. With
                // kAnimationFinishes this is allowed to any handler that starts it. In the other
                // cases it must have stopped.
                const bool isStartedByItsEnd =
                    handler.starts && (code == kNotifyAnimationStopped || code == kNotifyAnimationFinished ||
                                       options & kAnimationFinishes);
                EXPECT_TRUE(isStartedByItsEnd || !Send(animation, kAnimationIsRunning));
                // Taken off before the animation is released, so that the stop in OnDestroy
                // doesn't reach a handler that would start it again.
                Send(animation, kElementSetHandler);
            }

    // This handler takes the animation out of the tree while kAnimationStop is still at work on
    // it. The stop has to get through that, and the root must end up empty.
    ZelObject gone = Add(root_, kClassKeyframeAnimation);
    Send(
        gone, kElementSetHandler, +[](ZelObject self, uint32_t code, intptr_t, intptr_t) -> intptr_t {
            if (code == kNotifyAnimationStopped)
                Send(self, kElementMove, nullptr);
            return 0;
        });
    Send(gone, kAnimationStart);
    Send(gone, kAnimationStop, 1);
    EXPECT_EQ(Send(root_, kNodeChildCount), 0);
}

// A layout with everything in it: keyframes, easing, triggers of a button and of another animation.
TEST_F(AnimationTest, MovesPropertiesBetweenKeyframesOfALayout) {
    // Numbers after # are hexadecimal. The box is 10 wide at first, the keyframe at 500 ms makes
    // it 20 wide and hides it, and the one at 1000 ms makes it 40 wide and shows it again. A click
    // on the button starts "move", whose end starts "after".
    ObjectRef file = OpenBytes(TestFile({Tree(R"(cata{subs{
        elem{name{box}spec{x{#a}y{#a}}}
        elem{name{button}}
        pamt{name{move}dist{#3e8}trig{ctrl{button}tgmd{#3}tgen{#0}}
            fram{kyfm{kytm{#1f4}elem{name{box}spec{x{#14}y{#a}}visi{#0}}}
                 kyfm{kytm{#3e8}elem{name{box}spec{x{#28}y{#a}}visi{#1}wrng{#1}}}}}
        anmt{name{after}dist{#64}trig{ctrl{move}tgmd{#4}tgfm{#2}}}}})")}));
    ObjectRef tree = ObjectRef::Keep(Send(file, kFileGetRoot));
    ASSERT_TRUE(tree);
    ZelObject box = Send(tree, kNodeFind, 0, "box"), move = Send(tree, kNodeFind, 0, "move");
    EXPECT_EQ(Send(move, kKeyframesCount), 2);
    EXPECT_EQ(Send(move, kKeyframesGetCount, 1), 3);

    std::vector<uint32_t> heard;
    Send(
        move, kElementSetHandler,
        +[](ZelObject, uint32_t code, intptr_t, intptr_t user) -> intptr_t {
            // Codes below the animation's own are left out, so that the list holds nothing but its
            // events.
            if (code >= kNotifyAnimationStarted)
                reinterpret_cast<std::vector<uint32_t>*>(user)->push_back(code);
            return 0;
        },
        Word(&heard));
    auto widthAt = [&](uint64_t time) {
        TickAt(move, time);
        SIZE spec = {};
        Send(box, kElementGetSpec, 0, &spec);
        return spec.cx;
    };
    // The time is still the fixture's 1000 ms, so the widths below are taken 250, 750 and 1100 ms
    // into the run.
    Send(Send(tree, kNodeFind, 0, "button"), kElementNotify, kNotifyClick);
    EXPECT_TRUE(Send(move, kAnimationIsRunning));
    EXPECT_EQ(widthAt(1250), 15); // from what it was
    EXPECT_TRUE(Send(box, kElementIsVisible));
    // Halfway between the keyframes the width is halfway from 20 to 40. Visibility has no values
    // in between and stays as the keyframe at 500 ms left it.
    EXPECT_EQ(widthAt(1750), 30);
    EXPECT_FALSE(Send(box, kElementIsVisible));
    heard.clear();
    // This step comes 100 ms after the end, yet it lands on the last keyframe and is told as a
    // step before the stop and the finish.
    EXPECT_EQ(widthAt(2100), 40);
    EXPECT_TRUE(Send(box, kElementIsVisible));
    EXPECT_THAT(heard, ElementsAre(kNotifyAnimationStep, kNotifyAnimationAfterStep, kNotifyAnimationStopped,
                                   kNotifyAnimationFinished));
    EXPECT_TRUE(Send(Send(tree, kNodeFind, 0, "after"), kAnimationIsRunning));

    // A copy runs by itself and has its own keyframes.
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(tree));
    // Emptying the first animation shows that the copy doesn't lean on its keyframes. At 750 ms
    // the width lies between two keyframes, so it is 30 again, although the copied box starts from
    // 40 this time.
    Send(move, kKeyframesRemoveAll);
    ZelObject copied = Send(copy, kNodeFind, 0, "move");
    At(5000);
    Send(copied, kAnimationStart);
    TickAt(copied, 5750);
    SIZE spec = {};
    Send(Send(copy, kNodeFind, 0, "box"), kElementGetSpec, 0, &spec);
    EXPECT_EQ(spec.cx, 30);
}

TEST_F(AnimationTest, TheClockPostsOneTickAtATime) {
    // Goes back to the real time, which the loop below and the timer need.
    SetTickCountForTests(0);
    ZelObject animation = Add(root_, kClassAnimation);
    const float duration = 0.1f;
    Send(animation, kAnimationSetDuration, &duration);
    Send(animation, kAnimationStart);
    // At the default 30 steps a second, a tenth of a second takes about four ticks, each of them a
    // message that this loop has to dispatch.
    for (const uint64_t end = GetTickCount64() + 60'000;
         Send(animation, kAnimationIsRunning) && GetTickCount64() < end;) {
        MSG message;
        if (GetMessageW(&message, nullptr, 0, 0) > 0)
            DispatchMessageW(&message);
    }
    EXPECT_FALSE(Send(animation, kAnimationIsRunning));
    // The last tick arrives late, but the time stays at the duration.
    EXPECT_EQ(Seconds(animation), 0.1f);
}

TEST_F(AnimationTest, SetsLendTheirPictureToWhatTheyFade) {
    ZelObject from = AddElement(root_, {kSizeFixed, 4}, {kSizeFixed, 4}, "from");
    ZelObject set = Add(root_, kClassElementSet, "fade");
    EXPECT_FALSE(Send(set, kElementSetFindSource));
    Send(set, kElementSetSetSource, "from");
    Send(set, kElementSetSetTarget, "to");
    EXPECT_EQ(Send(set, kElementSetFindSource), from);
    // There is no element "to" yet, so no picture can be made, but the source gets the name of the
    // set all the same.
    Send(set, kFadeRender);
    EXPECT_FALSE(Send(set, kFadeGetPicture));
    char name[32] = {};
    Send(from, kElementGetFadeName, sizeof(name), name);
    EXPECT_STREQ(name, "fade");

    AddElement(root_, {kSizeFixed, 4}, {kSizeFixed, 4}, "to");
    Send(set, kFadeRender);
    EXPECT_TRUE(Send(set, kFadeGetPicture));
    // Both ratios are 500 when cut to thousandths, so only the first counts as a change.
    float ratio = 0.5001f;
    EXPECT_EQ(Send(set, kElementSetSetRatio, &ratio), 1);
    ratio = 0.5004f;
    EXPECT_EQ(Send(set, kElementSetSetRatio, &ratio), 0);
    Send(set, kFadeEnd);
    Send(from, kElementGetFadeName, sizeof(name), name);
    EXPECT_STREQ(name, "");
    Send(set, kElementSetSetSource, "fade"); // itself
    EXPECT_FALSE(Send(set, kElementGetRoot));
    Send(set, kElementSetSetTarget, "nobody");
    EXPECT_FALSE(Send(set, kElementGetRoot));
    // Neither name leads to an element any more, so there is nothing to capture, and the call just
    // has to return.
    Send(set, kFadeRender);
}

TEST_F(AnimationTest, FadesLeaveWhatTheyShowAsItIs) {
    ZelObject pane = Add(root_, kClassContainer);
    ZelObject from = Add(pane, kClassContainer, "from"), to = Add(pane, kClassContainer, "to");
    ZelObject field = AddElement(from, {kSizeFixed, 4}, {kSizeFixed, 4});
    ZelObject set = Add(pane, kClassElementSet, "fade");
    Send(set, kElementSetSetSource, "from");
    Send(set, kElementSetSetTarget, "to");
    // The field sits inside "from", which is hidden for a moment while "to" is captured. Focus and
    // mouse capture must not move away because of that.
    Zel0SetGValue(kSlotFocus, field);
    Zel0SetGValue(kSlotCapture, field);
    Send(set, kFadeRender);
    EXPECT_EQ(Zel0GetGValue(kSlotFocus), field);
    EXPECT_EQ(Zel0GetGValue(kSlotCapture), field);
    // Drops both pictures, so that the next render captures again, this time inside a hidden pane.
    Send(set, kFadeEnd);

    Send(pane, kElementSetVisible, 0);
    Send(set, kFadeRender);
    Send(set, kFadeEnd);
    Send(pane, kElementSetVisible, 1);
    // Had the captures put back anything but each element's own visibility, the two would stay
    // hidden now that the pane shows again.
    EXPECT_TRUE(Send(from, kElementIsVisible));
    EXPECT_TRUE(Send(to, kElementIsVisible));
}

} // namespace
