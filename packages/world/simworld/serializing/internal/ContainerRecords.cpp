#include "world/simworld/serializing/internal/ContainerRecords.h"

#include <algorithm>

namespace Kestrum::Nimbo::SimWorld::ContainerRecords {
namespace {

using ::SimFS::Names;
using ::SimFS::SimFSType;

struct Place {
  explicit Place(std::string_view path) {
    size_t slash = path.rfind('/');
    if (slash != path.npos) folder = path.substr(0, slash + 1);
    name = path.substr(folder.size());
  }
  std::string folder;  // with the slash at its end; empty at the top
  std::string name;
};

bool IsMember(std::string_view entry, std::string_view record) {
  return entry.size() > record.size() && entry.starts_with(record) && entry[record.size()] == '.';
}

// The names of the record's own entries of that type.
Names EntriesOf(Files& files, const Place& place, SimFSType type) {
  Names names;
  std::string_view folder = place.folder.empty() ? "/" : std::string_view(place.folder);
  type == SimFSType::File ? files.GetFiles(folder, names) : files.GetDirectories(folder, names);
  std::erase_if(names, [&](const std::string& name) { return name != place.name && !IsMember(name, place.name); });
  return names;
}

void DeleteEntries(Files& files, std::string_view path, bool alsoItself, const Changes& transaction) {
  Place place(path);
  for (SimFSType type : {SimFSType::File, SimFSType::Directory}) {
    for (const std::string& name : EntriesOf(files, place, type)) {
      if (alsoItself || type == SimFSType::Directory || name != place.name)
        files.Delete(place.folder + name, type, transaction);
    }
  }
}

void CopyFile(Files& source, const std::string& path, Files& target, const Changes& transaction) {
  auto from = source.OpenFile(path, ::SimFS::OpenFileMode::Open);
  std::vector<uint8_t> bytes(from->GetLength()), attributes(::SimFS::FSHeadData::MAX_ATTR_SIZE);
  from->ReadExactly(bytes);
  from->ReadAttributes(attributes);
  from->Dispose();
  auto to = target.OpenFile(path, ::SimFS::OpenFileMode::Truncate, transaction, int(bytes.size()));
  to->WriteAttributes(attributes);
  to->Write(bytes);
  to->Dispose();
}

void CopyFolder(Files& source, const std::string& folder, Files& target, const Changes& transaction,
                const std::function<void(const std::string&)>* onLost) {
  auto attempt = [&](const std::string& path, auto copy) {
    if (!onLost) return copy();
    try {
      copy();
    } catch (const ::SimFS::SimFSException&) {
      (*onLost)(path);
    }
  };
  attempt(folder, [&] {
    for (const std::string& name : source.GetFiles(folder))
      attempt(folder + name, [&] { CopyFile(source, folder + name, target, transaction); });
    for (const std::string& name : source.GetDirectories(folder))
      CopyFolder(source, folder + name + '/', target, transaction, onLost);
  });
}

}  // namespace

void Delete(Files& files, std::string_view path, const Changes& transaction) {
  DeleteEntries(files, path, true, transaction);
}

void DeleteBelow(Files& files, std::string_view path, const Changes& transaction) {
  DeleteEntries(files, path, false, transaction);
}

void Move(Files& files, std::string_view from, std::string_view to, const Changes& transaction) {
  Place place(from);
  Names names = EntriesOf(files, place, SimFSType::File), folders = EntriesOf(files, place, SimFSType::Directory);
  auto targetOf = [&](const std::string& name) { return std::string(to) + name.substr(place.name.size()); };
  for (const std::string& name : names)
    files.Move(files.GetFileInfo(place.folder + name), targetOf(name), false, transaction, true);
  for (const std::string& name : folders)
    files.Move(files.GetDirectoryInfo(place.folder + name), targetOf(name), false, transaction, true);
}

bool Copy(Files& source, std::string_view root, Files& target, const Changes& transaction) {
  if (!source.Exists(root, SimFSType::File)) return false;
  Place place(root);
  for (const std::string& name : EntriesOf(source, place, SimFSType::File))
    CopyFile(source, place.folder + name, target, transaction);
  for (const std::string& name : EntriesOf(source, place, SimFSType::Directory))
    CopyFolder(source, place.folder + name + '/', target, transaction, nullptr);
  return true;
}

int CopyAll(Files& source, Files& target, const std::function<void(const std::string&)>& onLost) {
  int lost = 0;
  std::function<void(const std::string&)> note = [&](const std::string& path) {
    ++lost;
    onLost(path);
  };
  Changes transaction = target.BeginTransaction();
  CopyFolder(source, "/", target, transaction, &note);
  transaction->Commit();
  return lost;
}

}  // namespace Kestrum::Nimbo::SimWorld::ContainerRecords
