/*
 * Walks a whole container through its directory objects, either to read it into a map or to audit
 * its bookkeeping. Walk visits a directory, then its files, then its subdirectories. ReadTree
 * passes it callbacks that collect contents, ExpectNothingLostOrShared passes ones that count the
 * owners of inodes and blocks.
 */
#include "saving/simfs/tests/Support.h"

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"

namespace SimFS {

static void Walk(SimDirectory& dir, auto& onDirectory, auto& onFile) {
  onDirectory(dir);
  Names files, dirs;
  dir.GetFiles(files, OutPathKind::Relative, true);
  dir.GetDirectories(dirs, OutPathKind::Relative, true);
  for (const std::string& name : files) onFile(dir.BuildFullName(name), *dir.GetFile(nullptr, name));
  for (const std::string& name : dirs) Walk(*dir.GetDirectory(name), onDirectory, onFile);
}

Tree ReadTree(Filebase& files) {
  Tree tree;
  auto onDirectory = [&](SimDirectory& dir) {
    // The root has no parent and gets no key, just as in the model's map.
    if (dir.GetParent()) tree[dir.BuildFullName() + "/"];
  };
  auto onFile = [&](const std::string& path, SimFileStream& stream) {
    std::vector<uint8_t> bytes = stream.ReadToEnd(), attributes(files.GetManager().GetHead().AttributeSize);
    stream.ReadAttributes(attributes);
    tree[path] = {std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()), attributes};
  };
  Walk(*files.GetManager().GetRootDirectory(), onDirectory, onFile);
  return tree;
}

void ExpectNothingLostOrShared(Filebase& files) {
  FSMan& manager = files.GetManager();
  // A bitmap is one block, so each group has 8 * 256 = 2048 inodes and as many blocks when blocks
  // have 256 bytes.
  int perGroup = 8 * manager.GetHead().BlockSize, total = perGroup * manager.GetHead().BlockGroupCount;
  std::vector<int> inodeOwners(total), blockOwners(total);
  auto count = [&](const InodeInfo& inode) {
    ++inodeOwners.at(inode.globalIndex);
    for (BlockPointerData extent : inode.data.blockPointers)
      for (int i = 0; i < extent.blockCount; ++i) ++blockOwners.at(extent.globalIndex + i);
  };
  auto onDirectory = [&](SimDirectory& dir) { count(dir.GetInodeInfo()); };
  auto onFile = [&](const std::string&, SimFileStream& stream) { count(stream.GetInodeInfo()); };
  Walk(*manager.GetRootDirectory(), onDirectory, onFile);
  for (int i = 0; i < total; ++i) {
    BlockGroup& group = manager.GetGroupOf(i);
    // A count of 0 against a set bit is a loss, and 2 is a shared inode. The plus turns the bool
    // into an int for the comparison.
    ASSERT_EQ(inodeOwners[i], +group.GetInodeBitmap().Check(i % perGroup)) << "inode " << i;
    ASSERT_EQ(inodeOwners[i], +!group.GetSlot(i % perGroup).IsEmpty()) << "inode " << i;
    ASSERT_EQ(blockOwners[i], +group.GetBlockBitmap().Check(i % perGroup)) << "block " << i;
  }
}

}  // namespace SimFS
