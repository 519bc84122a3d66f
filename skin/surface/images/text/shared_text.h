// Private: texts that exist once, however many objects hold them. Any thread may share and drop them.
#pragma once

#include <memory>
#include <string>
#include <string_view>

using SharedText = std::shared_ptr<const std::u16string>;

SharedText ShareText(std::u16string_view text);
