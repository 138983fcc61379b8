#pragma once
#include <string>
#include <vector>

namespace rt {

// What the device's system does for an app outside the app's window. Here it is only recorded. Main thread only.
struct Shell {
  static Shell& Get();
  std::string clipboard;
  std::vector<std::string> openedUrls;
  // Has the system's browser show a page.
  void OpenUrl(std::string url) { openedUrls.push_back(std::move(url)); }
};

}  // namespace rt
