// The base of the application object: starts the object model, the skin and the modules, opens layouts, knows
// the open windows, and runs the message loop. There is one at a time.
#pragma once

#include "outside/zelbase/zelbase.h"

#include <string>
#include <vector>

class CSkinWindow;

struct AppConfig {
    std::vector<std::u16string> arguments; // without the program's name
    // Relative ones lie beside the program.
    std::u16string uiFolder = u"UI";
    std::u16string moduleFolder = u"ZelicDll";
};

class CSkinAppBase {
public:
    explicit CSkinAppBase(AppConfig config = {});
    CSkinAppBase(const CSkinAppBase&) = delete;
    CSkinAppBase& operator=(const CSkinAppBase&) = delete;
    virtual ~CSkinAppBase();

    // Starts, handles messages until the main window is gone, and ends. Answers the exit code.
    int Run();
    // Whether the start is complete. Timers of elements already fire while the main window is being shown.
    bool IsRunning() const { return isRunning_; }
    virtual bool InitInstance();
    // Does no harm where the start stopped half way.
    virtual void ExitInstance();

    const AppConfig& Config() const { return config_; }
    // Absolute, with a separator at its end.
    std::u16string UiFolder() const;

    // Finds the layouts of the UI folder by their bare names.
    ZelObject ResourceSet() const { return resources_; }
    // The root element of a layout, newly read; null when it does not open.
    ObjectRef LoadLayoutObject(const char16_t* name) const;

    void AddWindow(CSkinWindow* window);
    void RemoveWindow(CSkinWindow* window);
    // In the order in which they were made.
    const std::vector<CSkinWindow*>& Windows() const { return windows_; }
    CSkinWindow* MainWindow() const { return mainWindow_; }
    void SetMainWindow(CSkinWindow* window) { mainWindow_ = window; }

protected:
    int exitCode_ = 0;

private:
    void InitModules();
    void UninitModules();

    AppConfig config_;
    bool hasStarted_ = false;
    bool isRunning_ = false;
    std::vector<HMODULE> modules_;
    ObjectRef resources_;
    std::vector<CSkinWindow*> windows_;
    CSkinWindow* mainWindow_ = nullptr;
};

CSkinAppBase& App();
// The window that owns the program's dialogs; null while there is none.
HWND MainFrameWindow();
