#pragma once
#include "saving/stowbin-hybrid/Marks.h"

namespace Stowbin::Internal {

// Whether the class itself carries the mark; those of its bases do not count.
bool HasOwnMark(const rt::Type& type, const rt::Tag& tag);
// The number that a mark has for its text. StowbinSerializationException for any other text, or one above `max`.
int NumberOfMark(const rt::Type& type, std::string_view text, int max);

}  // namespace Stowbin::Internal
