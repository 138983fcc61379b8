/*
 * Spoils small containers and checks how the file system copes. Writes are made to fail during a
 * commit or while formatting, random bytes are changed or cut off, and chosen fields get bad
 * values. Sample builds the container that the damage starts from, except where formatting itself
 * is tested. WalkAndChange then reads and changes whatever is left, to show that errors come out
 * as the file system's own exceptions.
 */
#include <random>

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/tests/Support.h"

namespace SimFS {
namespace {

// The last test computes the places it damages from these two, so they must match the container
// that Sample makes.
constexpr int kBlockSize = 128, kInodeSize = 24;

// Nested directories, a freed slot, and a file whose three extents lie between other files.
std::vector<uint8_t> Sample() {
  auto stream = rt::New<TestStream>();
  auto files = rt::New<Filebase>(stream, kBlockSize, 4);
  for (int i = 0; i < 6; ++i) {
    if (i < 3) files->AppendAllText("log", std::string(300 + 100 * i, 'l'));
    // The contents consist only of 'l' and 'f', which lets the random test tell them from the
    // bytes that hold the structure.
    files->WriteAllText(fmt::format("d{}/e{}/file{}", i % 2, i % 3, i), std::string(60 * i, 'f'));
  }
  files->Delete("d0/e0/file0");
  return stream->TakeBytes();
}

// Visits whatever can be reached, and counts the errors. Anything but our own exceptions fails the test.
int WalkAndChange(const rt::Ref<TestStream>& stream) {
  int errors = 0;
  // A failed step adds one and the walk goes on, so one damaged place does not keep the later
  // steps from running.
  auto attempt = [&](auto call) { errors += MessageOf(call) != "no error"; };
  // Taken before the changes below let the container grow; a damaged length must not make a file
  // read longer than this.
  int64_t size = stream->GetLength();
  rt::Ref<Filebase> files;
  attempt([&] { files = rt::New<Filebase>(stream, kBlockSize, 4); });
  if (!files) return errors;
  Names paths;
  attempt([&] { files->GetFiles("/", paths, OutPathKind::Absolute, false); });
  for (const std::string& path : paths) attempt([&] { EXPECT_LE(std::ssize(files->ReadAllBytes(path)), size); });
  attempt([&] { files->Move("d1/e1", "d0/moved"); });
  attempt([&] { files->AppendAllText("log", std::string(3000, 'x')); });
  auto transaction = files->BeginTransaction();
  attempt([&] { files->ClearDirectory("/", transaction); });
  // Brings the cleared tree back, so that the last two steps have something to work on.
  attempt([&] { transaction->Rollback(); });
  attempt([&] { files->WriteAllText("d0/new", "x"); });
  attempt([&] { files->Delete("d0"); });
  return errors;
}

// Deletes, moves, overwrites, repacks a file and outgrows the first group, all in one transaction.
void ChangeMuch(Filebase& files, const rt::Ref<Transaction>& transaction) {
  files.Delete("d1/e0", SimFSType::Any, transaction);
  files.Move("d0/e1", "d2/e", SimFSType::Any, true, transaction);
  files.WriteAllText("d1/e1/file1", "other", transaction);
  files.AppendAllText("log", std::string(9000, 'm'), transaction);
  for (const char* name : {"big1", "big2"}) files.WriteAllText(name, std::string(70'000, 'b'), transaction);
}

// Round n lets the commit's write number n fail, counted from 0, on a fresh copy of the sample.
// The loop has no bound of its own: it ends in the first round whose commit needs no more than n
// writes.
TEST(SimFSDamage, ACommitFailsAtEachOfItsWrites) {
  std::vector<uint8_t> sample = Sample();
  for (int n = 0;; ++n) {
    SCOPED_TRACE(n);
    auto stream = rt::New<TestStream>(sample);
    auto files = rt::New<Filebase>(stream);
    auto transaction = files->BeginTransaction();
    ChangeMuch(*files, transaction);
    // Read while the transaction is still open, so it already shows the uncommitted changes that
    // the reopened container must hold later.
    Tree expected = ReadTree(*files);
    stream->failAtWrite = stream->writes + n;
    std::string result = MessageOf([&] { transaction->Commit(); });
    // The count has not passed the write that was to fail, so the commit went through.
    if (stream->writes <= stream->failAtWrite) {
      EXPECT_EQ(result, "no error");
      EXPECT_TRUE(ReadTree(*rt::New<Filebase>(stream)) == expected);
      EXPECT_GT(files->GetManager().GetHead().BlockGroupCount, 1);
      // Makes sure that more than 20 failing writes were really tried before this round.
      EXPECT_GT(n, 20);
      break;
    }
    ASSERT_EQ(result, "The disk is full");
    // After a failed commit the transaction can be neither repeated nor rolled back, and the
    // container refuses writes, backups and a normal Dispose. Only ForceDispose is left to let go
    // of it.
    EXPECT_MESSAGE(transaction->Commit(), "[TransactionIsAlreadyCommiting]Commit");
    EXPECT_MESSAGE(transaction->Rollback(), "[TransactionIsAlreadyCommiting]Rollback");
    EXPECT_CODE(files->WriteAllText("later", "x"), InvalidOperation);
    EXPECT_CODE(files->Backup(rt::New<TestStream>()), UnsaveChangesMade);
    EXPECT_CODE(files->Dispose(), UnsaveChangesMade);
    files->ForceDispose();
    WalkAndChange(stream);
  }
}

// None of these writes may touch anything that the old tree reaches. "fresh/deep/file" brings two
// directories and a file, and "top" one more file, which makes the four.
TEST(SimFSDamage, ADiskThatFillsUpUnderNewContentLeavesTheOldTree) {
  std::vector<uint8_t> sample = Sample();
  // The first four writes are those of the two files and the two directories.
  for (int n = 0; n < 4; ++n) {
    auto stream = rt::New<TestStream>(sample);
    auto files = rt::New<Filebase>(stream);
    Tree before = ReadTree(*files);
    auto transaction = files->BeginTransaction();
    for (const char* path : {"fresh/deep/file", "top"}) files->WriteAllText(path, "content", transaction);
    stream->failAtWrite = stream->writes + n;
    EXPECT_THROW(transaction->Commit(), rt::IOException);
    auto reopened = rt::New<Filebase>(stream);
    EXPECT_EQ(ReadTree(*reopened), before) << n;
    ExpectNothingLostOrShared(*reopened);
  }
}

TEST(SimFSDamage, FormattingFailsAtEachOfItsWrites) {
  // An undisturbed formatting shows how many writes there are to fail.
  auto whole = rt::New<TestStream>();
  rt::New<Filebase>(whole, kBlockSize, 4);
  for (int n = 0; n < whole->writes; ++n) {
    auto stream = rt::New<TestStream>();
    stream->failAtWrite = n;
    EXPECT_THROW(rt::New<Filebase>(stream, kBlockSize, 4), rt::IOException);
    // A constructor that throws must still have closed the stream it was given.
    EXPECT_TRUE(stream->closed);
    WalkAndChange(stream);
  }
}

TEST(SimFSDamage, RandomBytesChangedOrCutOff) {
  std::vector<uint8_t> sample = Sample();
  // The undamaged sample must pass without an error, or the count of noticed rounds would mean
  // nothing.
  ASSERT_EQ(WalkAndChange(rt::New<TestStream>(sample)), 0);
  // Most of a container is unused, so the damage aims at the bytes that hold something, and at their neighbours.
  std::vector<size_t> used;
  for (size_t i = 0; i < sample.size(); ++i)
    if (sample[i] != 0 && sample[i] != 'l' && sample[i] != 'f') used.push_back(i);
  // The fixed seed makes every run damage the same bytes.
  std::mt19937 random(1);
  int rounds = Rounds("SIMFS_DAMAGED", 400), noticed = 0;
  for (int round = 0; round < rounds; ++round) {
    std::vector<uint8_t> bytes = sample;
    // Rounds go in fours: one cuts the container short, the others change one, two or three bytes.
    // Adding up to 3 to the place also hits zero bytes next to used ones.
    for (int changes = round % 4; changes > 0; --changes)
      bytes[used[random() % used.size()] + random() % 4] = random() % 2 ? random() : random() % 16;
    if (round % 4 == 0) bytes.resize(1 + used[random() % used.size()] + random() % 200);
    noticed += WalkAndChange(rt::New<TestStream>(std::move(bytes))) > 0;
  }
  // With 400 rounds, at least 134 must report an error, which shows that the damage hits bytes
  // that matter.
  EXPECT_GT(noticed, rounds / 3);
}

TEST(SimFSDamage, EachKindIsRefusedWithItsText) {
  size_t rootInode = BlockGroup::GetInodeLocation(0, kBlockSize, kInodeSize, 0);
  // The first slot, that of "log", begins 4 bytes into the root's content and takes 11 bytes. A
  // slot's inode number lies 3 bytes in, hence the + 3 in the last two cases.
  size_t rootContent = BlockGroup::GetBlockLocation(0, kBlockSize, kInodeSize), secondSlot = rootContent + 4 + 11;
  // Numbers are stored with the low byte first: {0, 0x20} at 5 reads as 0x2000, the 8192 of its
  // message.
  const struct {
    size_t at;
    std::vector<uint8_t> bytes;
    std::string_view message;
  } cases[] = {
      {0, {'X'}, "[UnknownFileFormat]"},
      {4, {1}, "[UnknownFileFormat]"},
      {5, {0, 0}, "[UnknownFileFormat]"},
      {5, {0x2C, 1}, "[UnknownFileFormat]"},
      {7, {7}, "[UnknownFileFormat]"},
      {5, {0, 0x20, 7}, "blockSize: 8192 has to be in range of [128, 4096]."},
      {8, {40}, "attributeSize: 40 cannot be larger than 32."},
      {5, {0, 0x10, 7}, "[InconsistantDataValue]the container ends before"},
      {256 + 4, {1, 0}, "[InconsistantDataValue]head.freeBlocks: 1, calculatedFreeBlocks: "},
      {rootInode, {0xFF, 0xFF, 0xFF, 0x7F}, "[InconsistantDataValue]inode: 0 has length"},
      {rootContent, {9}, "[InvalidDirectory]directory length and entry count don't match."},
      {rootContent + 4, {0}, "[InvalidDirectory]nameLength should always smaller than entryLength - 7"},
      {secondSlot + 3, {0, 0, 0, 0}, "[InvalidDirectory]"},  // the root as its own child
      {rootContent + 4 + 3, {7, 0, 0, 0}, "[InvalidDirectory]"},  // "log" leads to the content of "d1/e1/file1"
  };
  for (const auto& damage : cases) {
    std::vector<uint8_t> bytes = Sample();
    std::ranges::copy(damage.bytes, bytes.begin() + damage.at);
    // Opening and reading both happen inside the call, as some damage is noticed only when the
    // tree is read.
    std::string message = MessageOf([&] { ReadTree(*rt::New<Filebase>(rt::New<TestStream>(bytes))); });
    EXPECT_TRUE(message.starts_with(damage.message)) << damage.at << ": " << message;
  }
}

}  // namespace
}  // namespace SimFS
