/*
 * Compares a SimFS container with SQLite at committing and at reading one record of 100 bytes. The
 * two benchmark templates work on any store that fills itself from a path and offers Commit and
 * Read, which Container and Sqlite both do. Names come from NameOf in the filling as well as in
 * the loops, so each access hits a record that exists.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "benchmarks/Comparisons.h"
#include "engine/files/Directory.h"
#include "engine/files/FileStream.h"
#include "saving/simfs/Filebase.h"

// A save of 10,000 small records in our container and in SQLite with its default journal. Both wait for the disk at
// every commit.
namespace {

constexpr int kRecords = 10'000;
const std::string kFolder = "/tmp/kestrum-bench-container";
using Record = std::array<uint8_t, 100>;

// Jumps about among all records.
const std::string& NameOf(int64_t turn) {
  // Formatted once, at the first call from a store's constructor, so the timed loops only look
  // names up.
  static const auto names = [] {
    std::vector<std::string> all;
    for (int i = 0; i < kRecords; ++i) all.push_back(fmt::format("stages/{}/entity{}", i % 10, i));
    return all;
  }();
  // 7919 shares no factor with 10,000, so any 10,000 turns in a row visit every name once: turns
  // 0, 1 and 2 give 0, 7919 and 5838. The filling loops rely on this too.
  return names[turn * 7919 % kRecords];
}

class Container {
 public:
  explicit Container(const std::string& path) {
    auto filling = rt::New<SimFS::Filebase>(path, 256, 4);
    // One transaction for all records, so that filling commits once and not 10,000 times.
    auto transaction = filling->BeginTransaction();
    for (int i = 0; i < kRecords; ++i) filling->WriteAllBytes(NameOf(i), Record{}, transaction);
    transaction->Commit();
    // The filling container has to let go of the file before it is opened again with exclusive
    // sharing. Only the second opening writes through, so that filling is quick and the timed
    // commits wait for the disk.
    filling->Dispose();
    auto file = rt::New<rt::FileStream>(path, rt::FileMode::Open, rt::FileAccess::ReadWrite, rt::FileSharing::Exclusive,
                                        /*writeThrough=*/true);
    file->FlushToDisk();
    _files = rt::New<SimFS::Filebase>(file);
  }
  void Commit(const std::string& name, const Record& record) { _files->WriteAllBytes(name, record); }
  size_t Read(const std::string& name, Record& record) {
    auto stream = _files->OpenFile(name, SimFS::OpenFileMode::Open);
    size_t size = stream->Read(record);
    stream->Dispose();
    return size;
  }

 private:
  rt::Ref<SimFS::Filebase> _files;
};

class Sqlite {
 public:
  explicit Sqlite(const std::string& path) {
    sqlite3_open(path.c_str(), &_db);
    Run("PRAGMA synchronous = FULL; CREATE TABLE records (name TEXT PRIMARY KEY, data BLOB) WITHOUT ROWID; BEGIN");
    sqlite3_prepare_v2(_db, "INSERT OR REPLACE INTO records VALUES (?, ?)", -1, &_write, nullptr);
    sqlite3_prepare_v2(_db, "SELECT data FROM records WHERE name = ?", -1, &_read, nullptr);
    for (int i = 0; i < kRecords; ++i) Commit(NameOf(i), {});
    Run("COMMIT");
  }
  ~Sqlite() {
    // Statements go before the connection, because sqlite3_close refuses to close one that still
    // has any.
    sqlite3_finalize(_write);
    sqlite3_finalize(_read);
    sqlite3_close(_db);
  }
  void Commit(const std::string& name, const Record& record) {
    // SQLITE_STATIC means that SQLite keeps the pointers without copying. Name and record outlive
    // the step below, and both are bound anew before the next one.
    sqlite3_bind_text(_write, 1, name.data(), name.size(), SQLITE_STATIC);
    sqlite3_bind_blob(_write, 2, record.data(), record.size(), SQLITE_STATIC);
    Check(sqlite3_step(_write) == SQLITE_DONE);
    sqlite3_reset(_write);
  }
  size_t Read(const std::string& name, Record& record) {
    sqlite3_bind_text(_read, 1, name.data(), name.size(), SQLITE_STATIC);
    Check(sqlite3_step(_read) == SQLITE_ROW);
    size_t size = sqlite3_column_bytes(_read, 0);
    // The blob belongs to the statement and is gone after the reset, so it is copied first.
    std::memcpy(record.data(), sqlite3_column_blob(_read, 0), size);
    sqlite3_reset(_read);
    return size;
  }

 private:
  void Run(const char* sql) { Check(sqlite3_exec(_db, sql, nullptr, nullptr, nullptr) == SQLITE_OK); }
  void Check(bool done) {
    if (!done) throw rt::IOException(sqlite3_errmsg(_db));
  }
  sqlite3* _db = nullptr;
  sqlite3_stmt *_write = nullptr, *_read = nullptr;
};

// Makes an empty folder that vanishes again.
struct Scratch {
  Scratch() {
    // Also clears what an interrupted run left behind.
    rt::Directory::Delete(kFolder);
    rt::Directory::Create(kFolder);
  }
  ~Scratch() { rt::Directory::Delete(kFolder); }
  std::string path = kFolder + "/save";
};

template <class Store>
void SaveCommitOne(benchmark::State& state) {
  // Declared before the store, so the store closes its file before the folder is deleted.
  Scratch scratch;
  Store store(scratch.path);
  Record record{};
  int64_t turn = 0;
  for (auto _ : state) {
    // Runs through 1 to 251: turn 250 gives 251 and turn 251 gives 1. A name returns after 10,000
    // turns, and 10,000 % 251 is 211, so its record has changed by then.
    record.fill(1 + ++turn % 251);
    store.Commit(NameOf(turn), record);
  }
}
BENCHMARK(SaveCommitOne<Container>)->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(SaveCommitOne<Sqlite>)->UseRealTime()->Unit(benchmark::kMicrosecond);

template <class Store>
void SaveReadByName(benchmark::State& state) {
  Scratch scratch;
  Store store(scratch.path);
  Record record;
  int64_t turn = 0;
  for (auto _ : state)
    if (store.Read(NameOf(++turn), record) != record.size()) state.SkipWithError("a record is not whole");
}
BENCHMARK(SaveReadByName<Container>);
BENCHMARK(SaveReadByName<Sqlite>);

const Comparisons comparisons{
    {"a small record committed to the disk", "SaveCommitOne<Container>", "SQLite", "SaveCommitOne<Sqlite>", 1},
    {"a small record read by its name", "SaveReadByName<Container>", "SQLite", "SaveReadByName<Sqlite>", 1},
};

}  // namespace
