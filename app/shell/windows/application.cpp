/*
 * Starts the object model, loads the modules and opens the UI folder as a resource set, then
 * handles messages until the loop ends, and takes everything down in reverse. The constructor puts
 * the object into a file-wide pointer, through which App() and MainFrameWindow() reach it. Windows
 * are held as bare pointers, so each must be removed before it is destroyed.
 */
#include "app/shell/windows/application.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/skin_window.h"
#include "platform/system/text.h"
#include "skin/surface/images/images.h"
#include "skin/surface/surface.h"

#include <algorithm>

static CSkinAppBase* application = nullptr;

static std::u16string BesideProgram(const std::u16string& folder) {
    // "UI" becomes the program's folder, "UI" and a separator; a path that starts with a slash
    // only gets the separator.
    return AddTrailingBackslash(folder.starts_with(u'/') ? folder : GetProgramFolder() + folder);
}

CSkinAppBase& App() {
    return *application;
}

// Unlike App(), this may be called while there is no application.
HWND MainFrameWindow() {
    return application && application->MainWindow() ? application->MainWindow()->Window() : nullptr;
}

CSkinAppBase::CSkinAppBase(AppConfig config) : config_(std::move(config)) {
    application = this;
}

CSkinAppBase::~CSkinAppBase() {
    application = nullptr;
}

int CSkinAppBase::Run() {
    // An InitInstance that succeeds without setting a main window ends the run at once.
    // ExitInstance follows in either case.
    isRunning_ = InitInstance() && mainWindow_;
    while (isRunning_ && HandleNextMessage()) {
    }
    ExitInstance();
    return exitCode_;
}

bool CSkinAppBase::InitInstance() {
    InitModules();
    Zel0ConfigEngine(kConfigWideCalls, 1);
    resources_ = ObjectRef::New(kClassResourceSet);
    Send(resources_, kResourcesAddFolder, 0, UiFolder().c_str());
    return true;
}

void CSkinAppBase::ExitInstance() {
    // The resource set is an object of the engine, so it goes before the engine does. The exchange
    // below keeps a second call from shutting down twice.
    resources_.Reset();
    if (std::exchange(hasStarted_, false))
        UninitModules();
}

// A module that does not load is left out.
void CSkinAppBase::InitModules() {
    hasStarted_ = true;
    Zel0InitCore();
    Zel0InitEngine();
    Zel0InitImage();
    Zel0InitInter();
    const std::u16string folder = BesideProgram(config_.moduleFolder);
    for (const std::u16string& name : NamesInFolder(folder))
        if (SameIgnoringCase(FindExtension(name), u".dll"))
            if (const HMODULE module = Zel0LoadModuleDllW((folder + name).c_str()))
                modules_.push_back(module);
}

void CSkinAppBase::UninitModules() {
    // Modules go before the engine that they were loaded into.
    for (const HMODULE module : std::exchange(modules_, {}))
        Zel0FreeModuleDll(module);
    Zel0UninitInter();
    Zel0UninitImage();
    Zel0UninitEngine();
    Zel0UninitCore();
}

std::u16string CSkinAppBase::UiFolder() const {
    return BesideProgram(config_.uiFolder);
}

ObjectRef CSkinAppBase::LoadLayoutObject(const char16_t* name) const {
    return LoadLayoutRoot(name, resources_);
}

void CSkinAppBase::AddWindow(CSkinWindow* window) {
    if (std::ranges::find(windows_, window) == windows_.end())
        windows_.push_back(window);
}

void CSkinAppBase::RemoveWindow(CSkinWindow* window) {
    std::erase(windows_, window);
    // Without this, MainFrameWindow() would ask a window that is gone.
    if (mainWindow_ == window)
        mainWindow_ = nullptr;
}
