/*
 * Splits and joins path text and passes log lines to the engine. Split returns views into the
 * caller's text, so that text must outlive them.
 */
#include "saving/simfs/internal/SimUtil.h"

#include "engine/core/Log.h"

namespace SimFS {

// Every call on a thread empties and returns the same list, so a caller must finish with it before
// the next call.
std::vector<std::string_view>& SimUtil::Path::GetPathSegmentsHolder() {
  thread_local std::vector<std::string_view> segments;
  segments.clear();
  return segments;
}

std::string SimUtil::Path::BuildPath(std::span<const std::string_view> basePaths, std::string_view fileName) {
  std::string path;
  for (std::string_view segment : basePaths) path.append(segment) += '/';
  // "a" and "b" without a file name give "a/b/", so the last slash has to go.
  if (fileName.empty() && !path.empty()) path.pop_back();
  path += fileName;
  return path;
}

int SimFSExtensions::Split(std::string_view chars, std::string_view spliter, std::span<std::string_view> ranges,
                           bool removeEmptySegments) {
  size_t count = 0;
  for (size_t start = 0; start < chars.size();) {
    // An empty separator makes the whole text one part.
    size_t end = spliter.empty() ? chars.size() : std::min(chars.find(spliter, start), chars.size());
    if (end > start || !removeEmptySegments) {
      if (count == ranges.size())
        throw rt::IndexOutOfRangeException(fmt::format("'{}' has more than {} segments", chars, ranges.size()));
      ranges[count++] = chars.substr(start, end - start);
    }
    start = end + spliter.size();
  }
  return static_cast<int>(count);
}

void SimLog::Info(std::string_view text) { rt::Log(text); }
void SimLog::Info(const rt::Object& object) { rt::Log(object.ToString()); }

}  // namespace SimFS
