#include "engine/files/Path.h"

#include <unistd.h>

#include "engine/core/Exception.h"

namespace rt::Path {

std::string Combine(std::string_view a, std::string_view b) {
  if (b.empty()) return std::string(a);
  if (a.empty() || IsAbsolute(b)) return std::string(b);
  std::string path(a);
  if (path.back() != '/') path += '/';
  return path.append(b);
}

// Back slashes count as separators here: archives made elsewhere contain them, and others may read our folders.
bool StaysInside(std::string_view relative) {
  if (relative.empty() || relative[0] == '/' || relative[0] == '\\') return false;
  if (relative.size() > 1 && relative[1] == ':') return false;
  if (relative.find('\0') != std::string_view::npos) return false;
  while (!relative.empty()) {
    size_t end = std::min(relative.find_first_of("/\\"), relative.size());
    if (relative.substr(0, end) == "..") return false;
    relative.remove_prefix(std::min(end + 1, relative.size()));
  }
  return true;
}

bool IsFileName(std::string_view name) {
  return StaysInside(name) && name != "." && name.find_first_of("/\\") == std::string_view::npos;
}

std::string CombineInside(std::string_view folder, std::string_view relative) {
  if (!StaysInside(relative))
    throw IOException("'" + std::string(relative) + "' would lie outside the folder '" + std::string(folder) + "'");
  return Combine(folder, relative);
}

static std::string_view FileName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::string GetFileName(std::string_view path) { return std::string(FileName(path)); }

std::string GetFileNameWithoutExtension(std::string_view path) {
  std::string_view name = FileName(path);
  return std::string(name.substr(0, name.rfind('.')));
}

std::string GetExtension(std::string_view path) {
  std::string_view name = FileName(path);
  size_t dot = name.rfind('.');
  return dot == std::string_view::npos || dot + 1 == name.size() ? std::string() : std::string(name.substr(dot));
}

std::string GetDirectoryName(std::string_view path) {
  size_t slash = path.rfind('/');
  if (slash == std::string_view::npos) return {};
  return std::string(path.substr(0, std::max<size_t>(slash, 1)));
}

bool IsAbsolute(std::string_view path) { return path.starts_with('/'); }

std::string GetFullPath(std::string_view path) {
  std::string whole;
  if (!IsAbsolute(path)) {
    char* current = getcwd(nullptr, 0);
    if (!current) throw IOException("The current folder is gone");
    whole = Combine(current, path);
    free(current);
    path = whole;
  }
  std::string result;
  bool endsInSeparator = path.size() > 1 && path.ends_with('/');
  while (!path.empty()) {
    size_t end = std::min(path.find('/'), path.size());
    std::string_view segment = path.substr(0, end);
    path.remove_prefix(std::min(end + 1, path.size()));
    if (segment == "..")
      result.resize(result.empty() ? 0 : result.rfind('/'));
    else if (!segment.empty() && segment != ".")
      result.append("/").append(segment);
  }
  if (result.empty() || endsInSeparator) result += '/';
  return result;
}

std::string_view GetInvalidFileNameChars() { return std::string_view("\0/", 2); }

bool Matches(std::string_view name, std::string_view pattern) {
  size_t n = 0, p = 0;
  size_t star = std::string_view::npos, mark = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      star = p++;
      mark = n;
    } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
      // "?" takes a whole character, however many bytes it has.
      if (pattern[p] == '?')
        while (n + 1 < name.size() && (name[n + 1] & 0xC0) == 0x80) ++n;
      ++n, ++p;
    } else if (star != std::string_view::npos) {
      p = star + 1;
      n = ++mark;
    } else {
      return false;
    }
  }
  while (p < pattern.size() && pattern[p] == '*') ++p;
  return p == pattern.size();
}

}  // namespace rt::Path
