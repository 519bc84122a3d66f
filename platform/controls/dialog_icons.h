// Private to the platform: the icons of the common dialogs, drawn as lines like those of the skin.
#pragma once

#include <QIcon>
#include <QStyle>

// A null icon for those that the toolkit keeps.
QIcon DialogIcon(QStyle::StandardPixmap which);
