#pragma once
#include <functional>

#include "saving/simfs/Filebase.h"

// The files and directories that a record has in a container. For "hall/door" these are "hall/door" itself, and below it
// "hall/door.Lock" and the like for its members, and the directory "hall/door/" for the items of a collection.
namespace Kestrum::Nimbo::SimWorld::ContainerRecords {

using Files = ::SimFS::Filebase;
using Changes = rt::Ref<::SimFS::Transaction>;

void Delete(Files& files, std::string_view path, const Changes& transaction);
void DeleteBelow(Files& files, std::string_view path, const Changes& transaction);
void Move(Files& files, std::string_view from, std::string_view to, const Changes& transaction);

// Copies one root's record with all below it. Returns false when the source does not have it.
bool Copy(Files& source, std::string_view root, Files& target, const Changes& transaction);
// Copies everything that can be read, and returns how many files or directories could not. Each is told to `onLost`.
int CopyAll(Files& source, Files& target, const std::function<void(const std::string&)>& onLost);

}  // namespace Kestrum::Nimbo::SimWorld::ContainerRecords
