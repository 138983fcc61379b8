#pragma once
#include <functional>

#include "engine/tasks/Task.h"
#include "services-2d/app-data/SubAppManageUtil.h"

// What copying a module out of the package and merging an update share.
namespace Kestrum::App::ModuleFiles {

// Calls `place` with the relative path of every file below the folder, and gives the frame back every 70 ms. The
// version record is left out, and the entry file, which makes a folder valid, comes last.
rt::Task<> ForEachFile(std::string folder, bool isStreamingAssets, std::function<void(const std::string&)> place);

// Starts the work on a folder, or gives the work of that name that is under way.
rt::Task<> JoinOrStart(const std::string& name, const std::function<rt::Task<>()>& start);

// Starts the work on a folder when all earlier work on it has ended. Whoever wants the folder meanwhile joins it.
rt::Task<> StartAlone(std::string name, std::function<rt::Task<>()> start);

// Returns what `read` gives. A damaged record is logged and gives null: it must not stand in the way of its own repair.
SubAppManageUtil::VersionInfo UnlessDamaged(const std::function<SubAppManageUtil::VersionInfo()>& read);

}  // namespace Kestrum::App::ModuleFiles
