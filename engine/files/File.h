#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/files/FileStream.h"
#include "engine/text/DateTime.h"

// Work on whole files. Failures are the errors of FileError.h; text is written as UTF-8 without a byte-order mark.
namespace rt::File {

// True for files alone, not for folders.
bool Exists(const std::string& path);
int64_t GetSize(const std::string& path);
// In UTC.
DateTime GetLastWriteTime(const std::string& path);
DateTime GetLastAccessTime(const std::string& path);
void SetLastWriteTime(const std::string& path, DateTime time);
void SetLastAccessTime(const std::string& path, DateTime time);

Ref<FileStream> OpenRead(const std::string& path);

std::vector<uint8_t> ReadAllBytes(const std::string& path);
// Returns none when there is no such file. One that is there and cannot be read throws: the next attempt may succeed.
std::optional<std::vector<uint8_t>> ReadIfThere(const std::string& path);
// A byte-order mark of UTF-8, UTF-16 or UTF-32 is obeyed and left out; without one the text is UTF-8.
std::string ReadAllText(const std::string& path);
// Lines end in "\n", "\r\n" or "\r".
std::vector<std::string> ReadAllLines(const std::string& path);

void WriteAllBytes(const std::string& path, std::span<const uint8_t> bytes);
void WriteAllText(const std::string& path, std::string_view text);
void WriteAllLines(const std::string& path, std::span<const std::string> lines);
void AppendAllText(const std::string& path, std::string_view text);
void AppendAllLines(const std::string& path, std::span<const std::string> lines);

// Other readers see the old content or the new one, never a part, also after a crash of the process. This holds
// for a power cut too, and the new content is safe on return, unless toDisk is off. FileReplacement does the same for
// content that is not in memory.
void ReplaceAllBytes(const std::string& path, std::span<const uint8_t> bytes, bool toDisk = true);
void ReplaceAllText(const std::string& path, std::string_view text, bool toDisk = true);

// Both need the target's folder, and throw when the target exists and overwrite is off.
void Copy(const std::string& from, const std::string& to, bool overwrite = false);
void Move(const std::string& from, const std::string& to, bool overwrite = false);
// False when there was no such file.
bool Delete(const std::string& path);

}  // namespace rt::File
