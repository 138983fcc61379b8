#pragma once
#include <string>

namespace rt {

// Throws what fits an error number that the system gave for this path: FileNotFoundException when the file is missing,
// DirectoryNotFoundException when its folder is, UnauthorizedAccessException, else an IOException with the reason.
[[noreturn]] void ThrowFileError(int error, const std::string& path);

// Takes the lock that stands for a file's sharing. An IOException when somebody else holds it.
void LockFile(int file, bool exclusive, const std::string& path);

}  // namespace rt
