#include "tools/base/tool_class.h"
#include "tools/base/xor_drawing.h"
#include "tools/test_tools.h"
TEST_F(ToolsTest, First) {
    OpenView(400, 300);
    Show(NewTestPicture(300, 200));
    auto before = State();
    EXPECT_TRUE(Apply(kClassBriAndContOper, BriAndContParams{30, 10, 0}));
    ExpectOneStepSince(before);
    before = State();
    EXPECT_TRUE(Apply(kClassRotateOper, RotateOperParams{1, 30, 0, 0, 0}));
    ExpectOneStepSince(before);
    EXPECT_EQ(StepsDone(), 2);
}
