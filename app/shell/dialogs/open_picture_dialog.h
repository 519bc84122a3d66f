// The desktop's dialog for choosing pictures.
#pragma once

#include <string>

// The path of one picture, or an empty one. Its folder is where the dialog opens the next time.
std::u16string ShowOpenPictureDialog();
