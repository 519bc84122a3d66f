// The program's start and end, in their order.
#pragma once

#include "app/shell/frame/main_frame.h"
#include "app/shell/windows/application.h"

class CMainApp : public CSkinAppBase {
public:
    using CSkinAppBase::CSkinAppBase;

    // False when there is nothing more to do: another process runs, or the installation is not whole.
    bool InitInstance() override;
    void ExitInstance() override;

private:
    std::unique_ptr<CMainFrame> frame_;
};
