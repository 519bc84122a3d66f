// The desktop's dialog for choosing pictures.
#pragma once

#include <string>
#include <vector>

// The path of one picture, or an empty one. Its folder is where the dialog opens the next time.
std::u16string ShowOpenPictureDialog();
// The same for any number of pictures to stitch.
std::vector<std::u16string> ShowAddPicturesDialog();
