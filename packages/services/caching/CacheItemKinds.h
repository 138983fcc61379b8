#pragma once
#include "services/caching/NimboCaching.h"

namespace rt {
class WebRequest;
}

namespace Kestrum::Nimbo::Caching {

// A copy of what a web server has. When the item is made 60 days or more after the server was last asked, it is asked
// again in the background, and a copy that has changed there is deleted.
class HttpCacheItem : public NimboCacheItem {
  RT_OBJECT(HttpCacheItem)
  HttpCacheItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath, rt::TimeSpan expireDuration,
                const std::string& externalChecksum);

  struct CacheSettings {
    float timeOut = 10;      // seconds of silence after which an attempt is given up
    int32_t retryTimes = 1;  // the number of attempts; there is always one
  } Settings;

  // What tells one version of an answer from another: its entity tag, else its date, else its length, else "*".
  static std::string GetChecksum(const rt::WebRequest& request);

 protected:
  rt::Task<> BeginCacheOperation(rt::CancelToken token) override;
  void UpdateMetaData() override;

 private:
  rt::Task<> Download(rt::CancelToken token);
  bool CheckRequired() const;
  void MarkChecked() const;
};

// A copy of a file of the application package. It is deleted when that file has another size.
class StreamingAssetsFileItem : public NimboCacheItem {
  RT_OBJECT(StreamingAssetsFileItem)
  StreamingAssetsFileItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath,
                          rt::TimeSpan expireDuration, const std::string& externalChecksum);

 protected:
  rt::Task<> BeginCacheOperation(rt::CancelToken token) override;

 private:
  std::string GetSizeText() const;
};

// A file that is used where it lies. The URL is its path.
class LocalFileItem : public NimboCacheItem {
  RT_OBJECT(LocalFileItem)
  LocalFileItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath, rt::TimeSpan expireDuration,
                const std::string& externalChecksum);

  std::string GetFilePath() const override { return _url; }

 protected:
  rt::Task<> BeginCacheOperation(rt::CancelToken token) override;
  void UpdateMetaData() override {}
};

// Chooses by how the URL begins: "http", "jar:", or anything else for a local file.
class DefaultCacheItemFactory : public rt::Object, public INimboCacheItemFactory {
  RT_OBJECT(DefaultCacheItemFactory)
  rt::Ref<NimboCacheItem> Create(const rt::Ref<NimboCachePool>& pool, const std::string& url,
                                 const std::string& filePath, rt::TimeSpan expireDuration,
                                 const std::string& externalChecksum) override;
};

}  // namespace Kestrum::Nimbo::Caching
