// What the full-screen window asks of its two views.
#pragma once

#include "outside/zelbase/zelbase.h"

class CScreenView {
public:
    CScreenView() = default;
    CScreenView(const CScreenView&) = delete;
    CScreenView& operator=(const CScreenView&) = delete;
    virtual ~CScreenView() = default;

    // After the window has got another size.
    virtual void Resize() = 0;
    virtual bool CanZoomIn() const = 0;
    virtual bool CanZoomOut() const = 0;
    // In (1) or out (-1), where it can.
    virtual void ZoomStep(int direction) = 0;
};
