#pragma once
#include <string>
#include <string_view>

// Texts that name files. Nothing here looks at the disk, except GetFullPath for relative paths.
namespace rt::Path {

// The parts with one "/" between them. An absolute part drops what stands before it, an empty one adds nothing.
std::string Combine(std::string_view a, std::string_view b);
template <class... More>
std::string Combine(std::string_view a, std::string_view b, const More&... more) {
  return Combine(std::string_view(Combine(a, b)), more...);
}
// For a part that comes from outside, such as the name of an archive's entry: throws an IOException when the result
// would not lie below the folder.
std::string CombineInside(std::string_view folder, std::string_view relative);
bool StaysInside(std::string_view relative);

// What follows the last "/".
std::string GetFileName(std::string_view path);
std::string GetFileNameWithoutExtension(std::string_view path);
// With its dot, empty when there is none.
std::string GetExtension(std::string_view path);
// What stands before the last "/", without it: "/" for "/a", empty for "a".
std::string GetDirectoryName(std::string_view path);

bool IsAbsolute(std::string_view path);
// Absolute, without "." and "..", and without doubled separators. Links are not followed.
std::string GetFullPath(std::string_view path);

// One name, not a way through folders.
bool IsFileName(std::string_view name);
// Characters that no file name can hold.
std::string_view GetInvalidFileNameChars();
// "*" stands for any run of characters, "?" for one.
bool Matches(std::string_view name, std::string_view pattern);

}  // namespace rt::Path
