#pragma once
#include <string>

namespace rt {

// For a folder that the app cannot do without, before it is made: deletes a plain file that has its name. Scripts of 2D
// games and damaged disks leave such files. Links stay, and so does whatever has the name of a folder above.
void ClaimFolder(const std::string& path);

}  // namespace rt
