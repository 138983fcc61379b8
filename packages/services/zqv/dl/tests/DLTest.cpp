#include "services/zqv/dl/DL.h"

#include "engine/core/Log.h"
#include "engine/graphics/Image.h"
#include "engine/graphics/Texture2D.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/ModuleSteps.h"
#include "tests/support/LogCapture.h"

namespace dl_test {
using namespace ZQV;
using rt::New;
using rt::Ref;

class Fetched : public rt::Object, public DL::IDownloadDetailResult {
  RT_LOCAL_OBJECT(Fetched, DL::IDownloadDetailResult)
  explicit Fetched(rt::Box raw) : _raw(std::move(raw)) {}
  const rt::Box& GetResultRaw() const override { return _raw; }
  std::string GetKey() const override { return ""; }
  void SetKey(const std::string&) override {}
  std::string GetUrl() const override { return "url"; }
  std::string GetDestinationPath() const override { return ""; }
  Ref<DL::ComplexDownloadOptions> GetOptions() const override { return nullptr; }
  DL::DownloadStatus GetStatus() const override { return DL::DownloadStatus::Success; }
  float GetProgress() const override { return 1; }
  std::exception_ptr GetException() const override { return nullptr; }
  int GetHttpCode() const override { return 200; }
  void Stop() override {}
  void Dispose() override {}
  void SetCallbacks(Ref<::Kestrum::Brio::IDestroyable>, rt::Action<float>, rt::Action<bool>) override {}
  void AddComplete(rt::Action<>) override {}
  void RemoveComplete(const rt::Action<>&) override {}
  bool IsDone() const override { return true; }

 private:
  rt::Box _raw;
};

TEST(DLTypes, OptionsAndErrorsSayWhatTheyMean) {
  EXPECT_FALSE(New<DL::ComplexDownloadOptions>()->Resumable);
  auto options = New<DL::ComplexDownloadOptions>(4);
  EXPECT_TRUE(options->Resumable);
  EXPECT_EQ(options->ThreadCount, 4);
  options = New<DL::ComplexDownloadOptions>("md5", "00");
  options->EnableMultiThread(1);
  EXPECT_FALSE(options->Resumable);
  options->EnableMultiThread(2);
  EXPECT_TRUE(options->Resumable);
  EXPECT_EQ(DL::DownloadErrorException(DL::ErrorType::ChecksumMismatch, "校验码验证失败").GetMessage(),
            "[ChecksumMismatch] 校验码验证失败");
}

TEST(DLTypes, ResultsAreReadInTheFormThatIsWanted) {
  auto bytes = New<Fetched>(DL::Bytes{'h', 'i'});
  auto text = New<Fetched>(std::string("hi"));
  auto none = New<Fetched>(rt::Box());
  auto picture = New<Fetched>(rt::EncodePng({2, 1, {{1, 2, 3, 255}, {4, 5, 6, 255}}}));
  EXPECT_EQ(DownloadDetailExtensions::ResultString(bytes), "hi");
  EXPECT_EQ(DownloadDetailExtensions::ResultString(text), "hi");
  EXPECT_EQ(DownloadDetailExtensions::ResultBytes(text), (DL::Bytes{'h', 'i'}));
  EXPECT_FALSE(DownloadDetailExtensions::ResultBytes(none) || DownloadDetailExtensions::ResultString(none) ||
               DownloadDetailExtensions::ResultTexture(none));
  EXPECT_EQ(DownloadDetailExtensions::ResultTexture(picture)->GetWidth(), 2);
  rt::LogCapture log;
  EXPECT_FALSE(DownloadDetailExtensions::ResultTexture(bytes));
  EXPECT_THROW(DownloadDetailExtensions::ResultTexture(text), rt::NotSupportedException);
  EXPECT_THROW(DownloadDetailExtensions::ResultString(New<Fetched>(5)), rt::NotSupportedException);
}

TEST(DLTypes, WithoutItsServiceTheFacadeGivesNothing) {
  rt::LogCapture log;
  Bootstrapper::ClearEverything();
  DL::ClearEverything();
  EXPECT_EQ(DL::GetSize("http://a/b"), 0);
  EXPECT_FALSE(DL::GetString("http://a/b"));
  EXPECT_FALSE(DL::GetUrlAsync("http://a/b"));
  EXPECT_FALSE(DL::DownloadFile("http://a/b", "/tmp/b"));
  int calls = 0;
  DL::GetUrlCallback("http://a/b", [&](const Ref<DL::IDownloadDetailResult>& none) { calls += none.IsNull(); });
  DL::QueueFilesCallback({"http://a/b"}, "/tmp", [&](const Ref<DL::IDownloadQueue>& none) { calls += none.IsNull(); });
  EXPECT_EQ(calls, 2);
}

TEST(DLTypes, AGetterStartsTheServiceOnlyAsItsFirstUse) {
  Impl::ModuleSteps::AddStarts();
  EXPECT_TRUE(DL::GetManager());
  Impl::ModuleSteps::Find("DL")->GetCleanUp()();
  EXPECT_FALSE(DL::GetStatistics());
  Bootstrapper::ClearEverything();
}

}  // namespace dl_test
