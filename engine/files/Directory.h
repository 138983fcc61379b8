#pragma once
#include <string>
#include <string_view>
#include <vector>

// Work on folders.
namespace rt::Directory {

enum class Search { TopOnly, AllBelow };

bool Exists(const std::string& path);
// With all missing parents. Nothing happens when it exists.
void Create(const std::string& path);
// With everything in it, also files that are open; links are removed, not followed. False when there was no such
// folder.
bool Delete(const std::string& path);
void Move(const std::string& from, const std::string& to);
// Waits until all that was written into the folder is safe from a power cut. For many new files at once this is far
// quicker than flushing each; it can take a second, so not on the main thread.
void Flush(const std::string& path);

// Paths that begin with the given one, in the order of their names. The pattern is that of Path::Matches and is held
// against the last name.
std::vector<std::string> GetFiles(const std::string& path, std::string_view pattern = "*",
                                  Search search = Search::TopOnly);
std::vector<std::string> GetDirectories(const std::string& path, std::string_view pattern = "*",
                                        Search search = Search::TopOnly);

}  // namespace rt::Directory
