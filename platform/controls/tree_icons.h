// Private: the small pictures of a tree view. They are drawn as lines, like the icons of the skin, and so fit
// every scale and colour.
#pragma once

#include <QPolygonF>

#include <cstdint>

class QColor;
class QPainter;
class QRect;

// The first five are the shell's image list, which is the only one.
enum class TreeIcon {
    kFolder,
    kOpenFolder,
    kFolderLink,
    kFile,
    kTrash,
    kClosedBranch,
    kOpenBranch,
    kEmptyBox,
    kCheckedBox,
};

constexpr uintptr_t kShellImageList = 1;

// In the middle of the place, as large as it is wide.
void DrawTreeIcon(QPainter& painter, TreeIcon icon, const QRect& place, const QColor& color);
// The same for any lines through points of a grid of 24 by 24.
void DrawIconLines(QPainter& painter, const QList<QPolygonF>& lines, const QRect& place, const QColor& color);
