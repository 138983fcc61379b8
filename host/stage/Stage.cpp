#include "host/stage/Stage.h"

#include <cstdlib>

#include "engine/core/Log.h"
#include "engine/crypto/Cipher.h"
#include "engine/crypto/Hash.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Preferences.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/text/DateTime.h"
#include "engine/text/Json.h"
#include "foundation/union/DizerUzevudu.h"

namespace host {
namespace {

std::string MakeTemporaryFolder() {
  std::string path = "/tmp/kestrum-XXXXXX";
  if (!mkdtemp(path.data())) throw rt::IOException("cannot make a folder in /tmp");
  return path;
}

// Every installation has keys of its own for encrypted saves. They last as long as its files.
void InstallSaveKeys(const std::string& storage) {
  std::string path = rt::Path::Combine(storage, "save.key");
  if (!rt::File::Exists(path)) rt::File::ReplaceAllText(path, rt::ToBase64(rt::RandomBytes(32)));
  std::string key = rt::File::ReadAllText(path);
  rt::AndroidDevice::Get().metaData = {{"SaveDefaultKey", key}, {"SaveSaltMultiplier", int(rt::Crc32(key))}};
}

// The configuration of an ordinary phone. People work on the package, so every start takes it for a new one.
std::string AppConfiguration(const std::string& language) {
  return rt::ToJson(rt::OrderedMap<std::string, rt::Box>{{"versionName", "1.0.0"},
                                                         {"versionCode", 1},
                                                         {"packageName", "com.vosset.kestrum"},
                                                         {"channel", "desktop"},
                                                         {"ram", 4096},
                                                         {"lastPackTime", rt::DateTime::UtcNow().ToUnixSeconds()},
                                                         {"productId", "2001"},
                                                         {"country", "US"},
                                                         {"language", language}});
}

}  // namespace

Stage::Stage(Options options)
    : _storage(options.storage.empty() ? MakeTemporaryFolder() : options.storage),
      _isTemporary(options.storage.empty()),
      _host(rt::New<rt::ScriptedHost>()),
      _server(std::make_unique<rt::LocalServer>(options.content)) {
  std::string package = options.package;
  if (package.empty()) {
    package = rt::Path::Combine(_storage, "app", "base.apk");
    rt::Directory::Create(rt::Path::Combine(package, "assets"));
  }
  rt::AppFolders::Set(package, rt::Path::Combine(_storage, "files"), rt::Path::Combine(_storage, "cache"));
  InstallSaveKeys(_storage);
  rt::Preferences::Open(rt::Path::Combine(_storage, "preferences"));

  _host->Answer("base/getAppConfig", AppConfiguration(options.language));
  _host->Answer("base/getLanguage", options.language);
  _host->Answer("base/getCountry", "US");
  _host->Answer("base/isInternationalApp", "false");
  _host->Answer("business/gameSoundSetting", R"({"bgVolume":1.0,"soundEffectVolume":1.0})");
  _host->Answer("util/hasNotch", "false");
  _host->Answer("util/getNotchSize", "0");
  _host->Answer("util/needLimitMemoryUsage", "false");
  _host->Answer("util/supportBundle", "false");
  _host->Answer("util/getAvailMemory", "2147483648");
  _host->Answer("util/getSDAvailableSizeByte", "34359738368");
  _host->Answer("util/showToast", std::nullopt);
  _host->Answer("ad/removeBanner", std::nullopt);
  rt::HostApp::Set(_host);
}

Stage::~Stage() {
  Kestrum::Zaziv::DizerUzevudu::ClearEverything();
  rt::SceneManager::Reset();
  rt::HostApp::Set(nullptr);
  if (_isTemporary) rt::Directory::Delete(_storage);
}

void Stage::Start() {
  rt::MainLoop::AddLoadHook(&Kestrum::Zaziv::DizerUzevudu::InitDizerUzevudu);
  rt::SceneManager::LoadScene("__Launch__");
}

}  // namespace host
