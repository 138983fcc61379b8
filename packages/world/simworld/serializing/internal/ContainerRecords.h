#pragma once
#include <functional>
#include <map>

#include "saving/simfs/Filebase.h"

// The files and directories that a record has in a container. For "hall/door" these are "hall/door" itself, and below
// it "hall/door.Lock" and the like for its members, and the directory "hall/door/" for the items of a collection.
namespace Kestrum::Nimbo::SimWorld::ContainerRecords {

using Files = ::SimFS::Filebase;
using Changes = rt::Ref<::SimFS::Transaction>;
constexpr int kOrderSize = 4;  // of the attribute that keeps an item's order

void Delete(Files& files, std::string_view path, const Changes& transaction);
void DeleteBelow(Files& files, std::string_view path, const Changes& transaction);
void Move(Files& files, std::string_view from, std::string_view to, const Changes& transaction);

// Copies a record with all below it. Returns false when the source does not have it.
bool Copy(Files& source, std::string_view from, Files& target, std::string_view to, const Changes& transaction);

// Fills an empty stream with a new container of all that can be read in another one. Each file or directory that cannot
// be read is told to `onLost`; its root then comes from the first of the backups that has it.
struct Rebuilding {
  std::vector<std::string> backups;
  // Roots that come from other containers in any case; one without any is left out.
  std::map<std::string, std::vector<std::string>> replaced = {};
  std::function<void(const std::string&)> onLost = [](const std::string&) {};
};
void Rebuild(Files& source, const rt::Ref<rt::Stream>& stream, uint16_t blockSize, Rebuilding how);
// A root's id once was its name, also where it had separators in it. Gives it the name that it has now.
void TakeOldName(Files& files, std::string_view root, const Changes& transaction);

}  // namespace Kestrum::Nimbo::SimWorld::ContainerRecords
