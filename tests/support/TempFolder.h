#pragma once
#include <string>
#include <string_view>

namespace test {

// A folder of its own for one test, which vanishes with everything in it.
//
//   test::TempFolder folder;
//   std::string path = folder.Write("cfg/a.json", "{}");
class TempFolder {
 public:
  TempFolder();
  ~TempFolder();
  TempFolder(const TempFolder&) = delete;

  const std::string& GetPath() const { return _path; }
  // The full path of something in it.
  std::string operator/(std::string_view relative) const;
  // Makes a file, with the folders on the way to it, and gives its full path.
  std::string Write(std::string_view relative, std::string_view content) const;

 private:
  std::string _path;
};

}  // namespace test
