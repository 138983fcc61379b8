#pragma once
#include <map>

#include "engine/files/AppFolders.h"
#include "services/zqv/save/internal/KSJsonRegion.h"

namespace ZQV::Impl::Save {

// Keeps the open regions and their files:
//
//   appdata/<app id>/<name>.zqvd    the region; directly in "appdata" without an app id
//   ….zqvd.bak                      the version before
//   ….zqvd.bakk                     the version that was there when the disk first was full
//   ….zqvd.tmp                      a version that is being written
//   ….zqvd.damaged                  a file that made no sense, when a new one took its place
//
// A file that is there but cannot be read at the moment is no damage. The region then shows its backup, or nothing; the
// file is tried again whenever somebody asks for the region or saves it, and is not written before that succeeds.
// A file is only ever replaced by a complete one, so that a crash or a power cut costs no more than the last change.
class FileBasedRegionProvider : public rt::Object, public virtual ::ZQV::Save::IRegionProvider {
  RT_OBJECT(FileBasedRegionProvider)
  using IRegion = ::ZQV::Save::IRegion;
  using IEncryptionProvider = ::ZQV::Save::IEncryptionProvider;
  // Turns on the fast mode of the JSON reader and writer.
  static inline bool useFastMode = false;

  FileBasedRegionProvider();

  rt::Ref<IRegion> Get(const std::string& regionName) override;
  rt::Ref<IRegion> Get(const std::string& appId, const std::string& regionName) override;
  std::vector<std::string> GetRegionNames() override;
  bool Has(const std::string& regionName) override;
  bool Has(const std::string& appId, const std::string& regionName) override;

  ::ZQV::Save::SavingPolicy GetSavingPolicy() const override { return _savingPolicy; }
  void SetSavingPolicy(::ZQV::Save::SavingPolicy value) override { _savingPolicy = value; }
  rt::Task<> WarmRegionAsync(std::string regionName) override;
  rt::Task<> WarmRegionAsync(std::string appId, std::string regionName) override;
  rt::Ref<rt::CustomWait> WarmRegionCoroutine(const std::string& regionName) override;
  rt::Ref<rt::CustomWait> WarmRegionCoroutine(const std::string& appId, const std::string& regionName) override;
  rt::Ref<IRegion> GetEncrpytedRegion(const std::string& regionName,
                                      const rt::Ref<IEncryptionProvider>& provider) override;
  rt::Ref<IRegion> GetEncrpytedRegion(const std::string& appId, const std::string& regionName,
                                      const rt::Ref<IEncryptionProvider>& provider) override;
  void DeleteRegion(const std::string& regionName) override;
  void DeleteRegion(const std::string& appId, const std::string& regionName) override;
  void DeleteAll() override;
  void Save() override;
  void SwitchBabyID(const std::string& babyID) override;

  // A region that could not be written stays open and is tried again with the next Save().
  void DisposeRegion(const rt::Ref<KSJsonRegion>& region);
  // Keeps nothing of a game's module, which is about to go. Regions whose own encryption is of it are written and
  // closed.
  void LetGoOf(const rt::Module& module);
  // Waits for the files that are being read on worker threads.
  void FinishWarmUps();

 protected:
  static constexpr const char* FolderName = rt::AppFolders::kSaves;
  static constexpr const char* FileExtension = ".zqvd";
  virtual std::string GetFolderPath() const;

 private:
  struct RegionId {
    std::string appId;
    std::string name;
    auto operator<=>(const RegionId&) const = default;
  };
  enum class FileState {
    Good,     // or missing
    Damaged,  // it must not become the backup
    Unread,   // it must not be replaced
  };
  struct OpenRegion {
    rt::Ref<KSJsonRegion> region;
    FileState file = FileState::Good;
    bool isOnlyReadAhead = false;

    // Whether it holds nothing and nobody has got it yet. The first who does may still bring its key.
    bool IsBlankAndUnasked() const { return isOnlyReadAhead && region->GetKeys().empty(); }
  };
  // A region of another child that could not be written before the switch.
  struct Unwritten {
    std::vector<uint8_t> content;
    bool isFileDamaged;
  };
  struct WarmUp {
    rt::Ref<KSJsonRegion> region;
    rt::Task<FileState> file;
  };

  static RegionId IdOf(const std::string& regionName);
  static RegionId IdOf(const std::string& appId, const std::string& regionName);
  static std::string GetPath(const std::string& folder, const RegionId& id);
  static bool HasFile(const std::string& path);
  static void AdoptOldFiles(const std::string& folder, const RegionId& id);
  static FileState LoadRegion(std::string folder, RegionId id, rt::Ref<KSJsonRegion> region);

  rt::Ref<IRegion> TryGetRegion(const RegionId& id, const rt::Ref<IEncryptionProvider>& provider = nullptr);
  bool HasRegion(const RegionId& id) const;
  rt::Task<> WarmRegion(RegionId id);
  rt::Ref<IRegion> FinishWarmUp(const RegionId& id);
  // Tries again to read a file that could not be read.
  void ReadAgain(const RegionId& id, OpenRegion& open);
  bool SaveRegion(const RegionId& id, OpenRegion& open);
  void KeepUnwritten(const std::string& path, const OpenRegion& open);
  // Gives a region that was just read from its file the newer content that waits to be written, if there is any.
  void ReadUnwritten(const RegionId& id, OpenRegion& open);

  std::map<RegionId, OpenRegion> _openedRegions;
  std::map<RegionId, WarmUp> _warmUps;
  std::map<std::string, Unwritten> _unwritten;  // by path
  ::ZQV::Save::SavingPolicy _savingPolicy = ::ZQV::Save::SavingPolicy::Cached;
};

namespace KSJson {
using KSJsonRegionProvider = FileBasedRegionProvider;
}

}  // namespace ZQV::Impl::Save
