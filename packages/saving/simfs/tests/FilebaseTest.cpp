/*
 * Checks the container against exact expectations: the bytes it stores, the errors it reports, how
 * files grow, and how transactions, streams and information objects end. The fixture holds one
 * in-memory stream and a container on it with 256-byte blocks and 4 attribute bytes. Tests change
 * the container through `files`, then look at the raw bytes in `stream` or call Reopen, so that
 * the answers come from what was stored and not from loaded state. Dispose refuses while changes
 * are pending, so transactions must be completed before a Reopen.
 */
#include <thread>

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/tests/Support.h"
#include "tests/support/TempFolder.h"

namespace SimFS {
namespace {

using enum OpenFileMode;
using Data = std::vector<uint8_t>;
constexpr SimFSType kAny = SimFSType::Any;

struct SimFSTest : testing::Test {
  // The old container must go first, as both work on the same stream. TestStream only notes that
  // it was closed, so its bytes can serve the next container.
  void Reopen(const Customizer& customizer = {}) {
    files->Dispose();
    files = rt::New<Filebase>(stream, 256, 4, customizer);
  }
  Data Stored(size_t at, size_t count) const { return {&stream->GetBytes()[at], &stream->GetBytes()[at + count]}; }
  // Gives the block count of each of the file's three extents, in order. An unused extent counts
  // 0.
  std::vector<int> ExtentsOf(std::string_view path) {
    std::vector<int> counts;
    for (auto extent : files->OpenFile(path, Open)->GetDebugInfo().BlockPointers) counts.push_back(extent.blockCount);
    return counts;
  }

  rt::Ref<TestStream> stream = rt::New<TestStream>();
  rt::Ref<Filebase> files = rt::New<Filebase>(stream, 256, 4);
};

TEST_F(SimFSTest, TheStoredBytes) {
  EXPECT_EQ(stream->GetLength(), 256 + 8 * 256 * 256);
  EXPECT_EQ(Stored(0, 14), (Data{0x53, 0x4D, 0x46, 0x53, 0, 0, 1, 3, 4, 1, 0, 0, 0, 0}));
  // Free counts, low byte first: 0x07FC is 2044 of 2048 blocks, 0x07FF is 2047 of 2048 inodes. The
  // bitmaps below agree: 0x0F marks four used blocks and 1 marks one used inode, all taken by the
  // root directory.
  EXPECT_EQ(Stored(256, 11), (Data{'B', 'K', 'G', 'P', 0xFC, 7, 0, 0, 0xFF, 7, 0}));
  EXPECT_EQ(Stored(256 + 32, 2), (Data{0x0F, 0}));
  EXPECT_EQ(Stored(256 + 32 + 256, 2), (Data{1, 0}));

  // "old" takes inode 1 and block 4 and is deleted only after the second file exists. So that file
  // sits at inode 2 and block 5, and the freed inode and directory slot stay visible.
  files->WriteAllText("old", "x");
  auto file = files->OpenFile("名字", Truncate);
  file->Write(BytesOf("hello"));
  file->WriteAttributes(Data{1, 2, 3, 4, 5});
  file->Dispose();
  files->Delete("old");
  // The 256-byte head is followed by 544 bytes: a 32-byte group head and two 256-byte bitmaps.
  // Then come 2048 inodes of 24 bytes, so the blocks begin at 800 + 49,152 = 49,952.
  size_t inodes = 256 + 544, blocks = inodes + 8 * 256 * 24;
  EXPECT_EQ(Stored(inodes, 15), (Data{30, 0, 0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0}));
  EXPECT_EQ(Stored(inodes + 24, 5), Data(5));
  // An inode is a 4-byte length, one byte, 4 attribute bytes, then three extents of a 4-byte block
  // index and a one-byte count. Here 5 bytes lie in one block at index 5, and the fifth attribute
  // byte passed in is dropped.
  EXPECT_EQ(Stored(inodes + 48, 24), (Data{5, 0, 0, 0, 1, 1, 2, 3, 4, 5, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
  // The deleted entry keeps its 11-byte slot with an empty name and an inode index of all ones, so
  // the next entry still starts at 4 + 11 = 15.
  EXPECT_EQ(Stored(blocks, 11), (Data{2, 0, 0, 0, 11, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF}));
  EXPECT_EQ(Stored(blocks + 15, 13), (Data{15, 6, 1, 2, 0, 0, 0, 0xE5, 0x90, 0x8D, 0xE5, 0xAD, 0x97}));
  EXPECT_EQ(Stored(blocks + 5 * 256, 5), (Data{'h', 'e', 'l', 'l', 'o'}));
  EXPECT_EQ(BlockGroup::GetBlockGroupLocation(1, 256, 24), blocks + 8 * 256 * 256);

  int writes = stream->writes;
  // Three bytes a call force the container to go on reading until it has all it needs. The write
  // count shows that closing, opening and reading store nothing.
  stream->longestRead = 3;
  Reopen();
  EXPECT_EQ(files->ReadAllText("/名字/"), "hello");
  EXPECT_EQ(stream->writes, writes);
}

TEST_F(SimFSTest, ARealFileWithBackupAndForcedClose) {
  test::TempFolder folder;
  std::string path = folder / "saves/world.smfs";
  auto world = rt::New<Filebase>(path, 256, 4);
  EXPECT_THROW(rt::New<Filebase>(path), rt::IOException);
  world->WriteAllText("kept", "1");
  auto transaction = world->BeginTransaction();
  auto open = world->OpenFile("lost", Truncate, transaction);
  auto backup = rt::New<TestStream>();
  // Taken while "lost" is still uncommitted, so the backup must hold the committed state only.
  world->Backup(backup);
  // The transaction still holds changes, so a plain Dispose refuses, and ForceDispose drops them.
  // It also releases the file: the path can be opened again below, which failed while `world` held
  // it.
  EXPECT_CODE(world->Dispose(), UnsaveChangesMade);
  world->ForceDispose();
  EXPECT_THROW(transaction->Commit(), rt::ObjectDisposedException);
  EXPECT_EQ(rt::New<Filebase>(path)->GetFiles("/"), Names{"kept"});
  EXPECT_EQ(rt::New<Filebase>(backup)->GetFiles("/"), Names{"kept"});

  // Handles may outlive their container.
  SimFileInfo info = world->GetFileInfo("kept");
  world = nullptr;
  EXPECT_TRUE(transaction->GetDisposed());
  EXPECT_CODE(open->Write(BytesOf("x")), InvalidFileStream);
  EXPECT_FALSE(info.GetExists());
}

TEST_F(SimFSTest, UnfitStreams) {
  auto readOnly = rt::New<TestStream>(), oneByte = rt::New<TestStream>(Data{'S'});
  readOnly->writable = false;
  EXPECT_MESSAGE(rt::New<Filebase>(readOnly), "stream is not valid");
  // A stream that is refused because it can't be written is left open for the caller, while one
  // refused for its content is closed.
  EXPECT_FALSE(readOnly->closed);
  EXPECT_MESSAGE(files->Backup(readOnly), "stream is invalid");
  EXPECT_CODE(rt::New<Filebase>(oneByte), UnknownFileFormat);
  EXPECT_TRUE(oneByte->closed);
  EXPECT_MESSAGE(rt::New<Filebase>(rt::New<TestStream>(), 300), "blockSize: 300 has to be power of 2");

  // Group 1 would start at 49,952 + 524,288 = 574,240, which is 0x8C320. One nonzero byte at the
  // end of its 32-byte head is enough to stop the allocation, and the group must stay unknown
  // afterwards.
  stream->SetPosition(BlockGroup::GetBlockGroupLocation(1, 256, 24) + 31);
  stream->Write(Data{1});
  EXPECT_MESSAGE(files->GetManager().AllocateBlockGroup(),
                 "[UnableToAllocateBlockGroup]the space now checking at location: 0x8C320 is not empty");
  EXPECT_CODE(files->GetManager().GetBlockGroup(1), InvalidBlockGroup);
}

TEST_F(SimFSTest, PathsAndNames) {
  // Builds a path of exactly kMaxDepth parts, the file included, so one more directory passes the
  // limit.
  std::string deep = "f";
  for (int i = 1; i < Filebase::kMaxDepth; ++i) deep = "d/" + deep;
  files->WriteAllText(deep, "x");
  EXPECT_THROW(files->Exists("d/" + deep), rt::IndexOutOfRangeException);
  EXPECT_EQ(files->Exists(deep), SimFSType::File);
  EXPECT_EQ(files->Exists("/d//d/"), SimFSType::Directory);
  EXPECT_EQ(files->Exists("no/d"), kAny);
  EXPECT_TRUE(files->Exists("d/d", "d/d"));
  // The type is judged only after the parent directory is found: here the missing parent gives
  // false before the invalid type can throw, as it does for "d".
  EXPECT_FALSE(files->Exists("no/d", SimFSType{}));
  EXPECT_THROW(files->Exists("d", SimFSType{}), rt::NotSupportedException);
  EXPECT_THROW(files->Exists("//"), rt::ArgumentNullException);
  EXPECT_CODE(files->Exists("/"), InvalidNameOrPath);
  // The explicit length 7 keeps the zero byte inside the name. The bad last part must be noticed
  // before "new" is created.
  EXPECT_CODE(files->WriteAllText(std::string("new/a\0b", 7), "x"), InvalidNameOrPath);
  EXPECT_FALSE(files->Exists("new", kAny));

  // A slot's length is stored in one byte and 7 bytes precede the name, so 248 + 7 = 255 is the
  // longest that fits. 256 is tried too, as it would wrap to 0 in a one-byte name length.
  files->WriteAllBytes(std::string(248, 'n'), Data{1});
  for (int length : {249, 256})
    EXPECT_THROW(files->WriteAllBytes(std::string(length, 'n'), Data{1}), rt::ArgumentOutOfRangeException);
  Reopen({.NameComparer = NameComparer::IgnoreCase});
  ExpectNothingLostOrShared(*files);
  files->WriteAllText("äb", "x");
  // Under this comparer the source and the target are the same entry, and the move must still take
  // over the new spelling.
  files->Move("Äb", "ÄB");
  EXPECT_EQ(files->GetFiles("/"), (Names{std::string(248, 'n'), "ÄB"}));
}

TEST_F(SimFSTest, TheFlagsDecideWhatIsAnError) {
  files->WriteAllText("d/f", "x");
  files->WriteAllText("e/f", "y");
  Tree before = ReadTree(*files);
  // In each call `t` is the flag that turns a refusal into an exception.
  const std::pair<std::function<void(bool)>, std::string_view> cases[] = {
      {[&](bool t) { files->Delete("no/f", kAny, {}, t); }, "[DirectoryNotFound]"},
      {[&](bool t) { files->Delete("d/f", SimFSType::Directory, {}, t); }, "[FileNotFound]"},
      {[&](bool t) { files->Delete(files->GetDirectoryInfo("/"), {}, t); }, "[DirectoryNotFound]"},
      {[&](bool t) { files->Delete(SimFileInfo(), {}, t); }, "[DirectoryNotFound]"},
      {[&](bool t) { files->Move("no/f", "x/y", kAny, true, {}, t); }, "[DirectoryNotFound]"},
      {[&](bool t) { files->Move("d/no", "e/y", kAny, true, {}, t); }, "[FileNotFound]"},
      {[&](bool t) { files->Move("d/f", "e/f", kAny, false, {}, t); }, "[FileAlreadyExists]e/f"},
      {[&](bool t) { files->Copy("no/f", "x", true, {}, t); }, "[DirectoryNotFound]no/f"},
      {[&](bool t) { files->Copy("d/no", "x", true, {}, t); }, "[FileNotFound]d/no"},
      {[&](bool t) { files->Copy("d/f", "e/f", false, {}, t); }, "[FileAlreadyExists]e/f"},
      {[&](bool t) { files->Copy("d", "e", false, {}, t); }, "[DirectoryAlreadyExists]e"},
      {[&](bool t) { files->CreateDirectory("d", {}, t); }, "[DirectoryAlreadyExists]"},
      {[&](bool t) { files->CreateParentDirectory("d/x", {}, t); }, "[DirectoryAlreadyExists]"},
      {[&](bool t) { files->ClearDirectory("no", {}, t); }, "[DirectoryNotFound]"},
      {[&](bool t) { EXPECT_FALSE(files->OpenFile("d/no", Open, {}, -1, t)); }, "[FileNotFound]no"},
      {[&](bool t) { EXPECT_EQ(files->ReadFileAttributes("d/no", t), Data()); }, "[FileNotFound]d/no"},
      {[&](bool t) { EXPECT_EQ(files->GetFiles("no", {}, true, t), Names()); }, "[DirectoryNotFound]no"},
  };
  for (const auto& test : cases) {
    std::string message = MessageOf([&] { test.first(true); });
    EXPECT_TRUE(message.starts_with(test.second)) << message << " instead of " << test.second;
    // A quiet refusal must change nothing either. For instance, moving "no/f" to "x/y" may not
    // leave "x" behind.
    test.first(false);
    EXPECT_EQ(ReadTree(*files), before) << test.second;
  }
  // Without the flag a missing file gives a null stream, as in the table above, but a missing
  // directory still throws.
  EXPECT_MESSAGE(files->OpenFile("no/f", Open, {}, -1, false), "[DirectoryNotFound]no/f");
  EXPECT_MESSAGE(files->Copy("d/f", "no/f", true, {}, true), "[DirectoryNotFound]no/f");
  // Only the file is missing here, its directory exists. In that case the target's parents are
  // made although nothing is moved.
  files->Move("d/no", "made/y");
  EXPECT_TRUE(files->Exists("made", SimFSType::Directory));
  files->Dispose();
}

TEST_F(SimFSTest, ACopyIntoItsOwnTreeReadsTheOldFiles) {
  files->WriteAllText("a/x/f", "outer");
  files->WriteAllText("a/b/x/f", "inner");
  // The target is part of the source. a/b/x/f is overwritten with "outer", yet its old "inner"
  // must arrive in a/b/b/x/f, so sources have to be read as they were before the copy.
  files->Copy("a", "a/b");
  EXPECT_EQ(files->ReadAllText("a/b/x/f") + files->ReadAllText("a/b/b/x/f"), "outerinner");
  // The reverse case: a/b/x/f supplies a/x/f and is itself replaced from a/b/b/x/f.
  files->Copy("a/b", "a");
  EXPECT_EQ(files->ReadAllText("a/x/f") + files->ReadAllText("a/b/x/f"), "outerinner");
}

TEST_F(SimFSTest, ListingsAndTexts) {
  files->WriteAllLines("a/b/f", Names{"one", "two"});
  // "three" starts a new line because WriteAllLines ends its last line too.
  files->AppendAllText("a/b/f", "three\r\nfour");
  // 0xFF 0xFE is the byte order mark of little-endian UTF-16, which reading as text has to decode
  // and drop.
  files->WriteAllBytes("a/g", Data{0xFF, 0xFE, 'h', 0, 'i', 0});
  EXPECT_EQ(files->ReadAllLine("a/b/f"), (Names{"one", "two", "three", "four"}));
  EXPECT_EQ(files->ReadAllText("a/g"), "hi");
  EXPECT_EQ(files->GetFiles("a"), Names{"g"});
  EXPECT_EQ(files->GetFiles("a", OutPathKind::Relative, false), (Names{"b/f", "g"}));
  EXPECT_EQ(files->GetFiles("a/b", OutPathKind::Absolute), Names{"a/b/f"});
  Names names{"mine"};
  files->GetDirectories("/", names, OutPathKind::Absolute, false);
  EXPECT_EQ(names, (Names{"mine", "a", "a/b"}));
}

TEST_F(SimFSTest, AFolderWithAnOpenFileStaysWhole) {
  auto transaction = files->BeginTransaction();
  files->WriteAllText("d/e/a", "x", transaction);
  auto open = files->OpenFile("d/b", OpenOrCreate, transaction);
  // The refusal must come before anything is removed. Otherwise d/e/a, which nobody has open,
  // would be gone after the commit.
  EXPECT_CODE(files->Delete("d", kAny, transaction), UnableToDeleteFile);
  EXPECT_CODE(files->ClearDirectory("/", transaction), UnableToDeleteFile);
  open->Dispose();
  transaction->Commit();
  EXPECT_EQ(files->GetFiles("d/e", OutPathKind::Absolute), Names{"d/e/a"});
}

TEST_F(SimFSTest, StreamRules) {
  auto transaction = files->BeginTransaction();
  auto file = files->OpenFile("f", OpenOrCreate, transaction);
  Data buffer(20);
  file->Write(BytesOf("0123456789"));
  int writes = stream->writes;
  // In this mode a flush stays inside the transaction and doesn't reach the stream, unlike in
  // Immediate mode.
  file->Flush();
  EXPECT_EQ(stream->writes, writes);
  EXPECT_CODE(file->Read(buffer), UnsaveChangesMade);
  EXPECT_CODE(file->WithTransaction(transaction), TransactionAlreadySet);
  EXPECT_CODE(files->OpenFile("f", Open), FileAlreadyOpened);
  EXPECT_CODE(files->Delete("f", kAny, transaction), UnableToDeleteFile);
  EXPECT_CODE(files->Move("f", "g", kAny, true, transaction), UnableToDeleteFile);
  EXPECT_MESSAGE(file->WriteAttributes(Data(3)), "buffer size is too small");
  // The commit leaves the stream open: it can still seek and read, but no longer write.
  transaction->Commit();
  EXPECT_EQ(files->GetFiles("/"), Names{"f"});
  EXPECT_THROW(file->Seek(5, rt::SeekOrigin::End), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(file->Read({}), rt::ArgumentNullException);
  EXPECT_EQ(file->Seek(-4, rt::SeekOrigin::End), 6);
  EXPECT_EQ(file->Read(buffer), 4u);
  EXPECT_CODE(file->Write(buffer), TransactionAlreadyDisposed);
  file->Dispose();

  // Neither stale handle comes back to life as somebody else's.
  auto next = files->BeginTransaction("next");
  auto reader = files->OpenFile("f", Open, next);
  EXPECT_CODE(transaction->Commit(), TransactionAlreadyDisposed);
  EXPECT_CODE(file->Dispose(), InvalidFileStream);
  EXPECT_CODE(reader->Write(buffer), MissingTransaction);

  // Passing a transaction with mode Open didn't attach it for writing, so that has to be done
  // here.
  reader->WithTransaction(next);
  reader->Write(buffer);
  reader->WriteAttributes(Data{9, 9, 9, 9});
  auto created = files->OpenFile("new", Truncate, next);
  // Takes back the 20 bytes, the attributes and the file "new". `reader` stays usable and sees the
  // ten committed bytes, while `created` has lost its file.
  next->Rollback();
  reader->SetPosition(0);
  EXPECT_EQ(reader->ReadToEnd().size(), 10u);
  EXPECT_EQ(files->ReadFileAttributes("f"), Data(4));
  // Should this file receive the freed inode, `created` must still not reach it.
  files->WriteAllText("heir", "gets the inode");
  EXPECT_CODE(created->Read(buffer), InvalidFileStream);
  created->Dispose();
}

TEST_F(SimFSTest, HowTransactionsEnd) {
  auto immediate = files->GetManager().BeginTransaction(TransactionMode::Immediate);
  EXPECT_EQ(immediate->GetFriendlyName(), std::to_string(immediate->GetID()));
  auto file = files->OpenFile("f", Truncate, immediate);
  for (const char* piece : {"a", "b"}) {
    file->Write(BytesOf(piece));
    file->Flush();
  }
  // A second container on the same stream sees both pieces although the transaction hasn't ended,
  // as each flush stored its piece.
  EXPECT_EQ(rt::New<Filebase>(stream)->ReadAllText("f"), "ab");
  file->Dispose();
  immediate->Dispose();
  EXPECT_TRUE(immediate->GetDisposed());

  auto first = files->BeginTransaction(), second = files->BeginTransaction();
  files->WriteAllText("f", "c", first);
  file = files->OpenFile("f", OpenOrCreate, second);
  // `first` has changed "f", but the open stream on it belongs to `second`. Once that stream is
  // closed, both can commit.
  EXPECT_CODE(first->Commit(), TransactionMismatch);
  file->Dispose();
  first->Commit();
  second->Commit();

  // A dropped stream commits nothing and blocks nobody, and the loss is reported at the end.
  files->OpenFile("f", Truncate)->Write(BytesOf("dropped"));
  files->AppendAllText("f", "d");
  EXPECT_EQ(files->ReadAllText("f"), "cd");
  EXPECT_CODE(files->Dispose(), UnsaveChangesMade);

  while (Transaction::GetGlobalId() != 65535) continue;
  EXPECT_EQ(Transaction::GetGlobalId(), 1);
}

TEST_F(SimFSTest, FilesGrowInPlaceThenInNewExtentsThenByRepacking) {
  // A hint of 1000 bytes reserves four blocks of 256, though the file stays empty.
  files->OpenFile("hinted", OpenOrCreate, {}, 1000)->Dispose();
  EXPECT_EQ(ExtentsOf("hinted"), (std::vector{4, 0, 0}));
  std::string content;
  // With `thenBlock`, a small file is written after "f" so that its next growth can't simply run
  // on. EXPECT_TRUE keeps a mismatch from printing the whole content.
  auto grow = [&](int blocks, bool thenBlock) {
    std::string more(blocks * 256, static_cast<char>('a' + blocks % 26));
    files->AppendAllText("f", more);
    content += more;
    if (thenBlock) files->WriteAllText(std::to_string(content.size()), "x");
    EXPECT_TRUE(files->ReadAllText("f") == content);
    return ExtentsOf("f");
  };
  EXPECT_EQ(grow(2, true), (std::vector{3, 0, 0}));
  EXPECT_EQ(grow(2, true), (std::vector{3, 3, 0}));
  EXPECT_EQ(grow(3, true), (std::vector{3, 3, 6}));
  // 13 blocks exceed the 3 + 3 + 6 = 12 reserved, and there is no fourth extent, so the content
  // moves into a single one.
  EXPECT_EQ(grow(6, false), (std::vector{24, 0, 0}));
  // Brings the total to 3 * 255 = 765 blocks, the largest file. One more byte must be refused
  // without touching the stored bytes.
  EXPECT_EQ(grow(3 * 255 - 13, false), (std::vector{255, 255, 255}));

  Data before = stream->GetBytes();
  EXPECT_CODE(files->AppendAllText("f", "x"), FileTooLarge);
  EXPECT_CODE(files->WriteAllText("new/f", content + "x"), FileTooLarge);
  EXPECT_TRUE(stream->GetBytes() == before);
  files->OpenFile("large hint", OpenOrCreate, {}, 100'000)->Dispose();
  Reopen();
  ExpectNothingLostOrShared(*files);
}

TEST_F(SimFSTest, SlotsAreReusedAndAFullDirectoryRefuses) {
  auto lengthOf = [&](const char* dir) {
    return files->GetDirectoryInfo(dir).GetDirectory()->GetInodeInfo().data.length;
  };
  for (const char* name : {"d/abc", "d/abcde"}) files->WriteAllText(name, "");
  files->ClearDirectory("d");
  for (const char* name : {"d/12345", "d/12"}) files->WriteAllText(name, "");
  EXPECT_EQ(files->GetFiles("d"), (Names{"12", "12345"}));
  // The freed slots are 11 bytes for "abc" (7 + 3, rounded up) and 15 for "abcde". "12345" takes
  // the larger and "12" the smaller, so the length stays 30.
  EXPECT_EQ(lengthOf("d"), 4 + 11 + 15);

  auto transaction = files->BeginTransaction();
  auto fill = [&] {
    for (int i = 0; i < 1000; ++i) files->WriteAllText(fmt::format("full/{:240}", i), "", transaction);
  };
  EXPECT_CODE(fill(), FileTooLarge);
  // A full directory can still rename, since the new name is as long as the old one and fits the
  // slot it frees.
  files->Move(fmt::format("full/{:240}", 0), "full/" + std::string(240, 'r'), kAny, true, transaction, true);
  transaction->Commit();
  Reopen();
  EXPECT_EQ(files->GetFiles("full").size(), 767u);
  ExpectNothingLostOrShared(*files);
}

TEST_F(SimFSTest, TheContainerGrowsByGroupsAndFindsRoomInUnloadedOnes) {
  auto transaction = files->BeginTransaction();
  for (int i = 0; i < 2100; ++i) files->WriteAllText(fmt::format("{}/{}", i / 1000, i), "x", transaction);
  transaction->Commit();
  Reopen();
  // The 2100 files needed more than one group's 2048 inodes. These 586 blocks must fit into the
  // second group, which isn't in use yet after the Reopen, instead of adding a third.
  files->WriteAllText("big", std::string(150'000, 'b'));
  EXPECT_EQ(files->GetManager().GetHead().BlockGroupCount, 2);
  ExpectNothingLostOrShared(*files);
}

TEST_F(SimFSTest, InformationOutlivesWhatItNames) {
  for (int i = 0; i < 150; ++i) files->WriteAllText(fmt::format("d{}/f", i), std::to_string(i));
  Reopen();
  SimDirectoryInfo dir = files->GetDirectoryInfo("d0");
  SimFileInfo file = files->GetFileInfo("d0/f");
  EXPECT_EQ(files->GetFiles("/", OutPathKind::Relative, false).size(), 150u);
  EXPECT_LE(files->GetManager().loadedDirectories, 100);
  EXPECT_EQ(dir.GetName(), "d0");

  files->WriteAllText("d0/f", std::string(5000, 'x'));
  // The size is the one seen when the information was taken, while Open reaches the present
  // content.
  EXPECT_EQ(file.GetSize(), 1);
  EXPECT_EQ(file.Open(true)->ReadToEnd().size(), 5000u);
  files->Copy(dir, "copy");
  // Now a directory and a file share the path d0/f. Moving by the information object must take the
  // file.
  files->CreateDirectory("d0/f");
  files->Move(file, "moved");
  EXPECT_EQ(files->ReadAllText("moved"), files->ReadAllText("copy/f"));
  EXPECT_FALSE(file.Open(false));
  EXPECT_MESSAGE(file.Open(true), "[FileNotFound]f");
  files->Move(files->GetDirectoryInfo("copy"), "d1/copy");
  files->Delete(dir);
  EXPECT_EQ(dir.GetFiles(OutPathKind::Relative, true, false), Names());
  EXPECT_MESSAGE(dir.GetName(), "[DirectoryNotFound]directory: d0 doesn't exist anymore!");
  EXPECT_EQ(files->GetDirectories("d1"), Names{"copy"});
  dir = files->GetDirectoryInfo("d1");
  files->Dispose();
  EXPECT_FALSE(dir.GetDirectory());
}

TEST_F(SimFSTest, TransactionsBeginBesideAWorker) {
  std::jthread worker([&] {
    for (int i = 0; i < 300; ++i) files->WriteAllText("f", std::to_string(i));
  });
  for (int i = 0; i < 3000; ++i) files->BeginTransaction()->Complete(i % 2);
  // Reopen replaces `files`, which the worker uses, so the worker has to end first.
  worker.join();
  Reopen();
  EXPECT_EQ(files->ReadAllText("f"), "299");
}

}  // namespace
}  // namespace SimFS
