// Private: where each picture lands on the canvas, and the canvas that holds them all.
#pragma once

#include "stitch/session/session.h"

// What is left of a full turn after going once around a ring.
struct LoopClosure {
    Vector3d axis;
    double angle = 0;
};

struct CanvasLayout {
    int level = 0;
    int circumference = 0; // of the cylinder or sphere, in pixels of the level
    double radius = 0;
    LoopClosure loop;
    RECT canvas{};

    // A ring ends where it began, since each of its columns is turned by its share of what is left.
    Matrix3d TurnAt(double x) const {
        return Matrix3d::FromAxisAngle(loop.axis, loop.angle * x / circumference);
    }
    // Where that takes a point of the canvas.
    PlanePoint Turned(double x, double y) const {
        const ProjectionMapper mapper(false, kProjectionCylinder);
        return mapper.WorldToPlane(TurnAt(x) * mapper.PlaneToWorld({x, y}, radius), radius);
    }
};

// Also tells every picture its rectangle. The loop closure is for rings only.
CanvasLayout LayOutCanvas(StitchSession& session, int level, const LoopClosure& loop);
