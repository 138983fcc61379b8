#include "engine/files/ClaimFolder.h"

#include <sys/stat.h>

#include "engine/files/File.h"

namespace rt {

void ClaimFolder(const std::string& path) {
  struct stat info;
  if (lstat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode)) File::Delete(path);
}

}  // namespace rt
