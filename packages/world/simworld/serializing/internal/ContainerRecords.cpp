/*
 * Finds, deletes, moves and copies the entries of a record, and builds a new container from what
 * can still be read of another. A record is several entries side by side, so Place splits its path
 * and EntriesOf picks what belongs to it from the folder. Rebuild copies all that is readable,
 * commits, and then lets TakeFrom replace single roots, each in a transaction of its own. The
 * other functions work in the transaction they are given and leave its end to the caller.
 */
#include "world/simworld/serializing/internal/ContainerRecords.h"

#include <algorithm>

#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "saving/keelmoor/KmIdConverter.h"

namespace Kestrum::Nimbo::SimWorld::ContainerRecords {
namespace {

using ::SimFS::Names;
using ::SimFS::SimFSType;

// "hall/door" becomes "hall/" and "door"; "door" alone has an empty folder. The two parts joined
// give the path again.
struct Place {
  explicit Place(std::string_view path) {
    size_t slash = path.rfind('/');
    if (slash != path.npos) folder = path.substr(0, slash + 1);
    name = path.substr(folder.size());
  }
  std::string folder;  // with the slash at its end; empty at the top
  std::string name;
};

// "door.Lock" is a member of "door"; "doorway" is not, nor is "door" itself. The first test also
// makes sure that there is a character to look at.
bool IsMember(std::string_view entry, std::string_view record) {
  return entry.size() > record.size() && entry.starts_with(record) && entry[record.size()] == '.';
}

// The names of the record's own entries of that type.
Names EntriesOf(Files& files, const Place& place, SimFSType type) {
  Names names;
  std::string_view folder = place.folder.empty() ? "/" : std::string_view(place.folder);
  type == SimFSType::File ? files.GetFiles(folder, names) : files.GetDirectories(folder, names);
  // The names come without their folder, so they are compared with the last part of the path, and
  // callers put the folder in front again.
  std::erase_if(names, [&](const std::string& name) { return name != place.name && !IsMember(name, place.name); });
  return names;
}

void DeleteEntries(Files& files, std::string_view path, bool alsoItself, const Changes& transaction) {
  Place place(path);
  for (SimFSType type : {SimFSType::File, SimFSType::Directory}) {
    for (const std::string& name : EntriesOf(files, place, type)) {
      // Without `alsoItself` only the file "door" stays. The directory of the same name goes,
      // since it has the items.
      if (alsoItself || type == SimFSType::Directory || name != place.name)
        files.Delete(place.folder + name, type, transaction);
    }
  }
}

void CopyFile(Files& source, const std::string& from, Files& target, const std::string& to,
              const Changes& transaction) {
  auto file = source.OpenFile(from, ::SimFS::OpenFileMode::Open);
  // The whole file passes through memory, so that the source is closed before the target is
  // opened, which may be in the same container.
  std::vector<uint8_t> bytes(file->GetLength()), attributes(::SimFS::FSHeadData::MAX_ATTR_SIZE);
  file->ReadExactly(bytes);
  file->ReadAttributes(attributes);
  file->Dispose();
  auto copy = target.OpenFile(to, ::SimFS::OpenFileMode::Truncate, transaction, int(bytes.size()));
  copy->WriteAttributes(attributes);
  copy->Write(bytes);
  copy->Dispose();
}

// Tells `onLost` of what cannot be read, and goes on.
void CopyFolder(Files& source, const std::string& from, Files& target, const std::string& to,
                const Changes& transaction, const std::function<void(const std::string&)>& onLost) {
  // Limits the loss to one path: a file that fails is told and the next one follows, while a
  // folder is told only when its names cannot be listed. Other exceptions than those of the
  // container end the copying.
  auto attempt = [&](const std::string& path, auto copy) {
    try {
      copy();
    } catch (const ::SimFS::SimFSException&) {
      onLost(path);
    }
  };
  attempt(from, [&] {
    for (const std::string& name : source.GetFiles(from))
      attempt(from + name, [&] { CopyFile(source, from + name, target, to + name, transaction); });
    for (const std::string& name : source.GetDirectories(from))
      CopyFolder(source, from + name + '/', target, to + name + '/', transaction, onLost);
  });
}

// Replaces the root by that of another container. Returns false where that cannot be done.
bool TakeFrom(const std::string& container, const std::string& root, Files& target) {
  if (!rt::File::Exists(container)) return false;
  const std::vector<uint8_t> bytes = rt::File::ReadAllBytes(container);
  Changes transaction = target.BeginTransaction();
  try {
    // Opened over bytes in memory, so the renaming in the next line does not reach the other
    // container's file.
    auto source = rt::New<Files>(rt::New<rt::MemoryStream>(bytes));
    TakeOldName(*source, root, nullptr);
    // Deleting and copying share a transaction: where the other container lacks the root, the
    // rollback brings back what the target had.
    Delete(target, root, transaction);
    if (Copy(*source, root, target, root, transaction)) return transaction->Commit(), true;
  } catch (const rt::Exception&) {
    // The other container is damaged too.
  }
  if (!transaction->GetDisposed()) transaction->Rollback();
  return false;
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
  // Both lists are complete before the first move, so an entry that has arrived under its new name
  // is not picked up again.
  Names names = EntriesOf(files, place, SimFSType::File), folders = EntriesOf(files, place, SimFSType::Directory);
  // Keeps what follows the record's name: from "hall/door" to "hall/gate", "door.Lock" becomes
  // "hall/gate.Lock". Each name from EntriesOf is long enough for this.
  auto targetOf = [&](const std::string& name) { return std::string(to) + name.substr(place.name.size()); };
  for (const std::string& name : names)
    files.Move(files.GetFileInfo(place.folder + name), targetOf(name), false, transaction, true);
  for (const std::string& name : folders)
    files.Move(files.GetDirectoryInfo(place.folder + name), targetOf(name), false, transaction, true);
}

bool Copy(Files& source, std::string_view from, Files& target, std::string_view to, const Changes& transaction) {
  // The file of the record itself decides whether it is there; members or items alone do not
  // count.
  if (!source.Exists(from, SimFSType::File)) return false;
  Place place(from);
  auto targetOf = [&](const std::string& name) { return std::string(to) + name.substr(place.name.size()); };
  // All names come first, since the copy may lie below the record itself.
  Names names = EntriesOf(source, place, SimFSType::File);
  for (const std::string& folder : EntriesOf(source, place, SimFSType::Directory)) {
    // An item is noted as "door/item", so that targetOf puts it below the new record in the same
    // way.
    for (const std::string& name : source.GetFiles(place.folder + folder, ::SimFS::OutPathKind::Relative, false))
      names.push_back(folder + '/' + name);
  }
  for (const std::string& name : names) CopyFile(source, place.folder + name, target, targetOf(name), transaction);
  return true;
}

void Rebuild(Files& source, const rt::Ref<rt::Stream>& stream, uint16_t blockSize, Rebuilding how) {
  auto target = rt::New<Files>(stream, blockSize, kOrderSize);
  std::function<void(const std::string&)> note = [&](const std::string& lost) {
    how.onLost(lost);
    // Cuts the root out of the lost path: "/hall/door" and "/hall.Lock" both give "hall", as the
    // search starts behind the first slash. A bare "/" names no root. A root that already has its
    // containers in `replaced` keeps them.
    if (lost.size() > 1) how.replaced.try_emplace(lost.substr(1, lost.find_first_of("./", 1) - 1), how.backups);
  };
  Changes transaction = target->BeginTransaction();
  CopyFolder(source, "/", *target, "/", transaction, note);
  transaction->Commit();
  for (const auto& [root, containers] : how.replaced) {
    // An empty list leaves the root out of the new container. Otherwise the first container that
    // can give it ends the search, and if none can, what was copied above stays.
    if (containers.empty()) Delete(*target, root, nullptr);
    for (const std::string& container : containers) {
      if (TakeFrom(container, root, *target)) break;
    }
  }
  target->Dispose();
}

void TakeOldName(Files& files, std::string_view root, const Changes& transaction) {
  const std::string old = ::Keelmoor::UnescapeKmId(root);
  // Moves only where the old name exists and the new one does not, so a second call changes
  // nothing.
  if (old != root && !files.Exists(root, SimFSType::File) && files.Exists(old, SimFSType::File))
    Move(files, old, root, transaction);
}

}  // namespace Kestrum::Nimbo::SimWorld::ContainerRecords
