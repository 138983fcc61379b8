/*
 * Runs the URL cache against a local server and a temporary folder, and judges it by what readers
 * get, which files lie on the disk and how many requests arrive. A typical test serves a content,
 * reads it through the cache, then changes the server, a file's time or a metadata file and reads
 * again. Restart in between leaves the cache only what it has written, so what follows shows what
 * survives the end of the app. Ages are made by setting file times back, and delays pass by
 * stepping the loop.
 */
#include <csignal>

#include "engine/device/Device.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/tasks/Time.h"
#include "services/caching/BasicCacheQueue.h"
#include "services/caching/UrlCaching.h"
#include "services/caching/tests/RunningCache.h"
#include "services/zqv/dl/DL.h"
#include "tests/support/BadServers.h"

namespace caching_test {

using namespace ::Kestrum::Nimbo::Caching;
using rt::Ref;
using Lines = std::vector<std::string>;

class Cache : public test::RunningCache {
 protected:
  std::string Read(const std::string& url, const std::string& checksum = "") {
    return loop.Run(NimboCaching::GetCacheFile(url, "", checksum)->ReadAllText(true));
  }
  // Hands back the error instead of throwing it; null means that the operation succeeded.
  std::exception_ptr Await(const Ref<NimboCacheOperation>& operation) {
    EXPECT_TRUE(loop.RunUntil([&] { return operation->IsDone(); }));
    return operation->GetException();
  }
  size_t CountRequests() { return server.GetRequests().size(); }
  static rt::DateTime DaysAgo(double days) { return rt::DateTime::UtcNow() - rt::TimeSpan::FromDays(days); }
  // The endings of the files beside a copy, and "" for the copy itself.
  static Lines ListBeside(const std::string& copy) {
    Lines endings;
    // Cutting off the copy's length works only while no other copy lies in the folder, which is
    // shared by all keys whose hashes begin with the same two digits.
    for (const std::string& path : rt::Directory::GetFiles(copy.substr(0, copy.rfind('/'))))
      endings.push_back(path.substr(copy.size()));
    return endings;
  }
};

TEST_F(Cache, FetchesOnceAndThenNeedsNoServer) {
  server.Answer("/a.txt", [](const rt::LocalRequest&) { return rt::LocalAnswer{200, "hello", {{"ETag", "v1"}}}; });
  const std::string url = server.GetUrl("/a.txt") + "?v=1.2";
  const auto item = NimboCaching::GetCacheFile(url);
  // With false nothing is fetched, so an item without a copy cannot be opened.
  EXPECT_THROW(loop.Run(item->OpenRead(false)), rt::InvalidOperationException);
  EXPECT_EQ(item->StartCache(), item->StartCache());
  EXPECT_EQ(Read(url), "hello");
  EXPECT_EQ(CountRequests(), 1);
  EXPECT_EQ(ListBeside(item->GetFilePath()), (Lines{"", ".chk", ".meta"}));
  // The expiry is in milliseconds: 30 days x 86,400,000 = 2,592,000,000.
  EXPECT_EQ(rt::File::ReadAllText(item->GetFilePath() + ".meta"),
            R"({"url":")" + url + R"(","checksum":"v1","expire":2592000000,"version":0})");
  EXPECT_EQ(rt::File::ReadAllText(folders / "cache/cachefiles/default/default.meta"),
            R"({"checksum":null,"capacity":1000,"expire":2592000000,"version":0})");

  Restart();
  // From here on a request could only fail, so whatever is still read comes from the disk.
  server.Misbehave("*", {.drop = true});
  EXPECT_EQ(Read(url), "hello");
  const auto request = UrlCaching::GetFile(url);
  EXPECT_EQ(request->GetFilePath(), item->GetFilePath());
  EXPECT_EQ(request->GetProgress(), 1);
  EXPECT_EQ(CountRequests(), 1);

  // One day past the 30 of the pool's expiry, counted from the last use.
  rt::File::SetLastAccessTime(item->GetFilePath(), DaysAgo(31));
  Restart();
  EXPECT_FALSE(NimboCaching::GetCacheFile(url)->IsCached());
  const auto failing = UrlCaching::GetFile(url);
  EXPECT_TRUE(Await(failing));
  EXPECT_THROW(failing->OpenRead(), rt::InvalidOperationException);
}

TEST_F(Cache, NamesItsFilesByKeyAndStaysInItsFolder) {
  const std::string name = "/objects/a9/a9993e364706816aba3e25717850c26c9cd0d89d";
  // The key "abc" is hashed in place of the URL, so the rows share one file name and differ in
  // folder and extension. Dots in a host, a directory, a query or a fragment give no extension,
  // nor does one at the end. A blank pool name becomes "default", and ".." and "/" are replaced so
  // that the path cannot climb out of the cache.
  for (auto [url, pool, path] : {std::tuple{"http://a.b/c.d/e.png?f.g#h.i", " ", "default" + name + ".png"},
                                 {"http://a.example", "my pool", "my_pool" + name},
                                 {"/a.b/c.", "..", "__" + name},
                                 {"c.ogg", "../x", ".._x" + name + ".ogg"}}) {
    EXPECT_EQ(NimboCaching::GetCachePath(url, pool, "abc"), folders / ("cache/cachefiles/" + path));
  }
  EXPECT_THROW(NimboCaching::GetCachePath(" "), rt::ArgumentNullException);
  NimboCaching::ClearEverything();
  EXPECT_THROW(NimboCaching::GetPool(), rt::InvalidOperationException);
}

TEST_F(Cache, ACallersChecksumCountsApartFromTheServers) {
  const std::string url = Serve("/a.txt", "one");
  EXPECT_EQ(Read(url, "aa"), "one");
  Serve("/a.txt", "two");
  // The caller's checksum is compared without regard to case, so the copy still counts although
  // the server has changed.
  EXPECT_EQ(Read(url, "AA"), "one");
  Restart();
  EXPECT_EQ(Read(url, "aa"), "one");
  // Without a checksum any copy will do; a different one, as below, makes the cache fetch again.
  EXPECT_EQ(Read(url), "one");
  EXPECT_EQ(Read(url, "bb"), "two");
  Serve("/a.txt", "three");
  Restart();
  EXPECT_EQ(Read(url, "cc"), "three");
}

TEST_F(Cache, ADueCheckDropsOnlyWhatHasChanged) {
  struct Case {
    std::string path;
    double days;
    bool changes, stays;
  };
  // A check is due once the .chk file is 60 days old, so the one of 59 days is not asked about. A
  // server error must not cost the copy.
  const Case cases[] = {{"/broken", 60, true, true},
                        {"/changed", 60, true, false},
                        {"/same", 60, false, true},
                        {"/early", 59, true, true}};
  for (const Case& c : cases) {
    Read(Serve(c.path, "old"));
    rt::File::SetLastWriteTime(NimboCaching::GetCachePath(server.GetUrl(c.path)) + ".chk", DaysAgo(c.days));
    if (c.changes) Serve(c.path, "newer");
  }
  server.Misbehave("/broken", {.status = 500});
  // The first round asks for the three that are 60 days old. The second asks for none: a check
  // renews the .chk even if the server failed, and the changed copy is gone, which GetCacheFile
  // alone does not fetch again.
  for (size_t checks : {3, 0}) {
    Restart();
    server.ForgetRequests();
    for (const Case& c : cases) NimboCaching::GetCacheFile(server.GetUrl(c.path));
    // Checks are held back at first, so that none goes out within 4.9 seconds.
    loop.Pass(4.9);
    EXPECT_EQ(CountRequests(), 0);
    // In the second round the awaited count is 0 from the start, so only these frames give an
    // unwanted request time to show itself.
    for (int frame = 0; frame < 400; ++frame) loop.StepWithWorkers();
    ASSERT_TRUE(loop.RunUntil([&] { return CountRequests() == checks && rt::OutsideWork::GetCount() == 0; }));
    for (const Case& c : cases) EXPECT_EQ(NimboCaching::GetCacheFile(server.GetUrl(c.path))->IsCached(), c.stays);
  }
  EXPECT_EQ(Read(server.GetUrl("/changed")), "newer");
}

TEST_F(Cache, AFullPoolLosesWhatWasUsedLongestAgo) {
  Lines paths;
  for (int i = 0; i < 4; ++i) {
    const std::string url = Serve("/" + std::to_string(i), std::string(500'000, 'x'));
    Read(url);
    rt::File::SetLastAccessTime(paths.emplace_back(NimboCaching::GetCachePath(url)), DaysAgo(10 - i));
  }
  // Reading makes the oldest copy the newest, so the order by last use is now 1, 2, 3, 0.
  Read(server.GetUrl("/0"));
  NimboCaching::GetPool()->SetMaxCapacityInMB(5000);
  // With room for far more than the 2 MB stored, cleaning has nothing to remove.
  NimboCaching::GetPool()->CleanPool(false);
  NimboCaching::GetPool()->SetMaxCapacityInMB(1);
  auto left = [&] {
    std::string marks;
    // The two booleans are added to the character '0': '2' means that copy and metadata are both
    // there, '0' neither, and '1' would be a half-deleted item.
    for (const std::string& path : paths) marks += rt::File::Exists(path) + rt::File::Exists(path + ".meta") + '0';
    return marks;
  };
  EXPECT_EQ(left(), "2222");
  // Lowering the capacity deletes nothing at once; the trimming comes within these 240 x 0.25 = 60
  // seconds. It drops 1 and 2, which leaves 2 x 500,000 bytes in a pool of 1,000,000.
  for (int frame = 0; frame < 240; ++frame) loop.Step(0.25);
  EXPECT_TRUE(loop.RunUntil([&] { return left() == "2002"; })) << left();

  // Exactly full, and so it stays. The capacity is remembered, and the app's exit enforces it.
  Restart();
  EXPECT_EQ(left(), "2002");
  // One byte too many: at the restart copy 3 has to go, last used 7 days ago, while 0 was read
  // just now.
  Read(Serve("/more", "x"));
  Restart();
  EXPECT_EQ(left(), "2000");
  EXPECT_THROW(Read(Serve("/larger than the pool", std::string(1'000'001, 'x'))), ZQV::DL::DownloadErrorException);
}

// Loaders take a copy by its path, and phones note no uses by themselves.
TEST_F(Cache, ACopyInUseStaysAndItsTimeNeverGoesBack) {
  const std::string url = Serve("/a", "text"), path = NimboCaching::GetCachePath(url);
  Read(url);
  // Each round makes the copy 20 days older. If GetCacheFile did not renew the time, the second
  // round would reach 40 days, past the expiry of 30.
  for (int use = 0; use < 3; ++use) {
    rt::File::SetLastAccessTime(path, rt::File::GetLastAccessTime(path) - rt::TimeSpan::FromDays(20));
    Restart();
    EXPECT_TRUE(NimboCaching::GetCacheFile(url)->IsCached());
  }
  // As after a day on which the clock was wrong.
  rt::File::SetLastAccessTime(path, DaysAgo(-5));
  Read(url);
  // A read that set the time to now would fail here, since the bound lies four days ahead.
  EXPECT_GT(rt::File::GetLastAccessTime(path), DaysAgo(-4));
}

TEST_F(Cache, APoolWhoseRecordCannotBeReadKeepsAll) {
  const std::string url = Serve("/a", "text"), path = NimboCaching::GetCachePath(url);
  const std::string record = folders / "cache/cachefiles/default/default.meta";
  NimboCaching::GetPool("", "v1")->SetMaxCapacityInMB(7);
  Read(url);
  Restart();
  // The exclusive handle makes the record unreadable for the moment, which is not the same as
  // damaged.
  auto holder = rt::New<rt::FileStream>(record, rt::FileMode::Open, rt::FileAccess::Read, rt::FileSharing::Exclusive);
  // Either the new checksum or the capacity of 0 would empty a pool whose record can be read. Here
  // neither may delete a copy or overwrite the record, which still holds "v1" and 7 below.
  NimboCaching::GetPool("", "v2")->SetMaxCapacityInMB(0);
  EXPECT_EQ(Read(url), "text");
  holder = nullptr;
  Restart();
  EXPECT_EQ(NimboCaching::GetPool("", "v1")->GetMaxCapacityInMB(), 7);
  EXPECT_TRUE(rt::File::Exists(path));
}

TEST_F(Cache, APoolStartsEmptyAfterDamageOrANewChecksum) {
  const std::string url = Serve("/a", "text"), path = NimboCaching::GetCachePath(url);
  int number = 0;
  // Blank text, JSON that breaks off, and valid JSON that is not an object.
  for (const char* damage : {" ", "{\"che", "[1]"}) {
    Read(url);
    Restart();
    folders.Write("cache/cachefiles/default/default.meta", damage);
    NimboCaching::GetPool();
    EXPECT_FALSE(rt::File::Exists(path));
    EXPECT_TRUE(log.Contains(fmt::format("无法解析metadata{}, poolName:default", ++number)));
  }

  NimboCaching::GetPool("", "v1");
  for (const char* older : {"/b", "/c"}) Read(Serve(older, "text"));
  Read(url);
  Restart();
  // The pool's checksum ignores case too, so "V1" keeps what was stored under "v1".
  const auto pool = NimboCaching::GetPool("", "V1");
  EXPECT_TRUE(rt::File::Exists(path));
  const auto cleaning = pool->CleanPoolAsync(true);
  pool->CleanPool(true);
  EXPECT_TRUE(rt::File::Exists(path));
  // Empties the pool at once, even with an asynchronous cleaning begun and not yet awaited.
  pool->UpdateChecksum("v2");
  EXPECT_FALSE(rt::File::Exists(path));
  // That cleaning must end without an error although the files have been deleted meanwhile.
  loop.Run(cleaning);
  Read(url);
  loop.Run(pool->UpdateChecksumAsync("v3"));
  EXPECT_FALSE(rt::File::Exists(path));
}

TEST_F(Cache, NoBadAnswerBecomesTheCopy) {
  const std::string content(1000, 'x');
  const auto item = NimboCaching::GetCacheFile(server.GetUrl("/a.png"));
  // Short, so that a transfer that hangs also ends within PassUntil's 1000 steps of 0.05 seconds.
  rt::Cast<HttpCacheItem>(item)->Settings.timeOut = 0.3f;
  for (const test::BadServer& bad : test::BadServers(content)) {
    bad.Serve(server, "/a.png", content);
    const auto operation = item->StartCache();
    ASSERT_TRUE(PassUntil([&] { return operation->IsDone(); })) << bad.what;
    EXPECT_TRUE(operation->GetException()) << bad.what;
    // An aborted transfer clears up on its own thread.
    EXPECT_TRUE(PassUntil([&] { return ListBeside(item->GetFilePath()) == Lines{".chk", ".meta"}; })) << bad.what;
  }
  server.Behave();
  EXPECT_EQ(Read(Serve("/a.png", content)), content);
}

TEST_F(Cache, RetriesWhileOnline) {
  const auto item = rt::Cast<HttpCacheItem>(NimboCaching::GetCacheFile(Serve("/a", "text")));
  // Attempts include the first one, and 0 still gives one request. With 3 attempts and 2 failures
  // the third request succeeds; with 2 and 2 none is left. Offline, the first failure is final.
  for (auto [attempts, failures, online, requests] :
       {std::tuple{0, 0, true, 1}, {3, 2, true, 3}, {2, 2, true, 2}, {3, 1, false, 1}}) {
    item->DeleteCache();
    server.ForgetRequests();
    item->Settings.retryTimes = attempts;
    rt::Device::Get().reachability = online ? rt::NetworkReachability::Local : rt::NetworkReachability::None;
    if (failures > 0) server.Misbehave("/a", {.status = 503}, failures);
    const auto error = Await(item->StartCache());
    EXPECT_EQ(CountRequests(), requests);
    // The copy exists exactly when one request more was made than failed: 3 > 2, but not 2 > 2.
    EXPECT_EQ(item->IsCached(), requests > failures);
    EXPECT_EQ(error && rt::MessageOf(error).starts_with("[HttpError]"), requests <= failures);
  }
  // The device is shared, so later tests would otherwise find it as the last row left it.
  rt::Device::Get().reachability = rt::NetworkReachability::Local;
}

TEST_F(Cache, AFetchThatIsStoppedLeavesNoCopy) {
  const auto item = NimboCaching::GetCacheFile(Serve("/a", std::string(100'000, 'x')));
  server.Misbehave("/a", {.stallAfter = 50'000}, 1);
  const auto stopped = item->StartCache();
  // The third file is the unfinished download, beside .chk and .meta, so the fetch is stopped
  // midway.
  ASSERT_TRUE(loop.RunUntil([&] { return ListBeside(item->GetFilePath()).size() == 3; }));
  EXPECT_FALSE(item->IsCached());
  item->Dispose();
  EXPECT_THROW(item->StartCache(), rt::ObjectDisposedException);
  ASSERT_TRUE(PassUntil([&] { return stopped->IsDone(); }));
  EXPECT_TRUE(rt::IsError<rt::OperationCanceledException>(stopped->GetException()));
  EXPECT_FALSE(item->IsCached());

  // Nobody joins a fetch that has been cancelled.
  const auto source = rt::New<rt::CancelSource>();
  const auto cancelled = UrlCaching::GetFile(item->GetUrl(), source->GetToken());
  source->Cancel();
  // The new reader gets the whole content from a fetch of its own, while the first caller's
  // operation ends as cancelled.
  EXPECT_EQ(Read(item->GetUrl()).size(), 100'000);
  EXPECT_TRUE(rt::IsError<rt::OperationCanceledException>(Await(cancelled)));
}

TEST_F(Cache, AFetchThatIsSharedEndsWhenAllHaveLeft) {
  for (bool stays : {true, false}) {
    const auto item = NimboCaching::GetCacheFile(Serve(stays ? "/a" : "/b", std::string(100'000, 'x')));
    // 100,000 bytes at 500,000 a second take 0.2 seconds, so the callers leave while the transfer
    // still runs.
    server.Misbehave(stays ? "/a" : "/b", {.bytesPerSecond = 500'000});
    const auto first = rt::New<rt::CancelSource>(), second = rt::New<rt::CancelSource>();
    const auto operation = item->StartCache(first->GetToken());
    EXPECT_TRUE(item->StartCache(second->GetToken()) == operation);
    // One caller's leaving must not take the download from the other; only when both have
    // cancelled does it stop.
    first->Cancel();
    if (!stays) second->Cancel();
    ASSERT_TRUE(PassUntil([&] { return operation->IsDone(); }));
    EXPECT_EQ(item->IsCached(), stays);
    EXPECT_EQ(!operation->GetException(), stays);
  }
}

// The process that is killed runs this test too, up to the fetch, and finds the server and the cache in its
// environment.
TEST_F(Cache, AFetchThatIsKilledLeavesNoCopyAndItsRestsGoWithTheNext) {
  // In this style the child process starts the test program afresh instead of continuing from a
  // fork.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const std::string content(300'000, 'x'), url = Serve("/a", content), path = NimboCaching::GetCachePath(url);
  server.Misbehave("/a", {.stallAfter = 200'000}, 1);
  // Without overwriting, the child, which comes through this line too, keeps the parent's address
  // and not that of its own server.
  setenv("KILLED_FETCH_URL", url.c_str(), false);
  setenv("KILLED_FETCH_CACHE", (folders / "cache").c_str(), false);
  auto fetchHalf = [&] {
    rt::AppFolders::Set(folders / "app/base.apk", folders / "data", getenv("KILLED_FETCH_CACHE"));
    ZQV::FiDi::Initialize();
    const auto item = NimboCaching::GetCacheFile(getenv("KILLED_FETCH_URL"));
    const std::string copy = item->GetFilePath();
    item->StartCache();
    // More than 9999 bytes can only be downloaded content, as the metadata is far smaller.
    const bool hasBytes = loop.RunUntil([&] {
      return std::ranges::any_of(ListBeside(copy),
                                 [&](const auto& end) { return rt::File::GetSize(copy + end) > 9999; });
    });
    // SIGKILL lets no destructor run, so the child removes its own temporary folder first.
    rt::Directory::Delete(folders.GetPath());
    if (hasBytes) std::raise(SIGKILL);
  };
  EXPECT_EXIT(fetchHalf(), testing::KilledBySignal(SIGKILL), "");
  for (const char* name : {"KILLED_FETCH_URL", "KILLED_FETCH_CACHE"}) unsetenv(name);

  EXPECT_EQ(ListBeside(path).size(), 3);
  EXPECT_FALSE(NimboCaching::GetCacheFile(url)->IsCached());
  // The server stalls for one request only, and the killed child has used it up.
  EXPECT_EQ(Read(url), content);
  EXPECT_EQ(ListBeside(path), (Lines{"", ".chk", ".meta"}));
}

TEST_F(Cache, AReaderWaitsForTheOneBefore) {
  const auto item = NimboCaching::GetCacheFile(Serve("/a", "text"));
  const auto stream = loop.Run(item->OpenRead(true));
  // Waiting for an open stream has a limit, after which the reader fails.
  EXPECT_THROW(loop.Run(item->ReadAllText(true)), rt::IOException);
  const auto second = item->ReadAllText(true);
  // Within that limit: the second reader is still waiting and goes on once the stream is closed.
  loop.Pass(1);
  stream->Close();
  EXPECT_EQ(loop.Run(second), "text");
}

TEST_F(Cache, ServesLocalFilesAndThoseOfThePackage) {
  const std::string local = folders.Write("data/a.txt", "mine");
  EXPECT_EQ(Read(local, "v1"), "mine");
  // Must not delete a local file, which is the user's own and not a copy.
  NimboCaching::GetCacheFile(local)->DeleteCache();
  EXPECT_EQ(Read(local, "v2"), "mine");
  EXPECT_THROW(Read("file://" + local), rt::FileNotFoundException);

  const std::string packed = rt::AppFolders::GetStreamingAssets() + "/subapp/b.txt";
  // With the checksum unchanged, a packaged file counts as new only if its size differs: "same
  // size!" has 10 bytes like the digits and leaves the old copy, "new" has 3 and replaces it.
  for (auto [content, read] : {std::pair{"0123456789", "0123456789"}, {"same size!", "0123456789"}, {"new", "new"}}) {
    folders.Write("app/base.apk/assets/subapp/b.txt", content);
    ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader::ClearEverything();
    ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    Restart();
    EXPECT_EQ(Read(packed, "v1"), read);
  }
  EXPECT_THROW(Read(packed + "x"), rt::FileNotFoundException);
}

TEST_F(Cache, TheQueueGivesSlotsInTurnAlsoWhileTheGameRests) {
  rt::Time::SetTimeScale(0);
  const auto queue = rt::New<BasicCacheQueue>();
  EXPECT_THROW(queue->SetMaxConcurrentCount(0), rt::IndexOutOfRangeException);
  queue->SetMaxConcurrentCount(2);
  const auto source = rt::New<rt::CancelSource>();
  auto item = [](size_t i) { return NimboCaching::GetCacheFile(std::to_string(i)); };
  std::vector<rt::Task<>> waits;
  for (size_t i = 0; i < 6; ++i) waits.push_back(queue->Wait(item(i), i == 2 ? source->GetToken() : rt::CancelToken()));
  auto started = [&] {
    loop.Pass(0.1);
    std::string marks;
    // A dot is still waiting, 'c' ended with an error, 'x' has been given a slot.
    for (const auto& wait : waits) marks += !wait.IsCompleted() ? '.' : wait.GetError() ? 'c' : 'x';
    return marks;
  };
  EXPECT_EQ(started(), "xx....");
  source->Cancel();
  queue->Complete(item(1));
  // The slot of 1 goes to 3, because 2 has left the line.
  EXPECT_EQ(started(), "xxcx..");
  // With 0 slots never run out: after 31 seconds 0 and 3 still hold theirs.
  queue->Timeout = 0;
  loop.Step(31);
  queue->Complete(item(9));
  EXPECT_EQ(started(), "xxcx..");
  queue->Timeout = 30;
  // Item 9 holds no slot; completing it only makes the queue look again. Now 0 and 3 are past 30
  // seconds, and their slots go to 4 and 5.
  queue->Complete(item(9));
  EXPECT_EQ(started(), "xxcxxx");
}

}  // namespace caching_test
