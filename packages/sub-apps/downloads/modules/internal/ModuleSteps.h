#pragma once
#include "sub-apps/downloads/modules/ISubAppDownloadModule.h"
#include "sub-apps/server-data/ResourceModel.h"

// Steps that download modules and the queue share.
namespace App::Main::ModuleSteps {

void Report(const ISubAppDownloadModule::Progress& progress, float value);
// The archive's key, or "_default_" for one without.
std::string KeyOf(const KeyResourceModel& file);
bool HasNetwork();
// Where archives are kept until they are unpacked.
std::string TemporaryFolder();
// Of archives with the same hash the first one stays.
Resources WithoutDuplicates(const Resources& files);
// Throws when the folder holds fewer files than were unpacked there.
rt::Task<> CheckFileCount(std::string folder, int32_t unpacked);

}  // namespace App::Main::ModuleSteps
