#pragma once
#include "engine/files/EditedKeys.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services/zqv/save/Save.h"

namespace ZQV::Impl::Save {

class FileBasedRegionProvider;

namespace KSJson {

// A region as a JSON document, whose members are its values. A value that is bytes is stored as Base64. Its content goes
// to a file and comes from one.
class KSJsonRegion : public rt::Object, public virtual ::ZQV::Save::IRegion {
  RT_OBJECT(KSJsonRegion)
  using IEncryptionProvider = ::ZQV::Save::IEncryptionProvider;
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;
  // With an encryption of its own it is written encrypted.
  KSJsonRegion(std::string appId, std::string key, rt::WeakRef<FileBasedRegionProvider> provider,
               rt::Ref<IEncryptionProvider> customEncryptionProvider = nullptr);

  const std::string& GetAppId() const { return _appId; }  // empty for a region without app
  const std::string& GetKey() const { return _key; }      // its name
  bool GetEncrypt() const override { return _encrypt; }
  void SetEncrypt(bool value) override { _encrypt = value; }
  const rt::Ref<IEncryptionProvider>& GetCustomEncryptionProvider() const override { return _customEncryptionProvider; }
  void SetCustomEncryptionProvider(rt::Ref<IEncryptionProvider> value) override {
    _customEncryptionProvider = std::move(value);
  }

  std::vector<std::string> GetKeys() const override;
  bool Has(const std::string& key) const override { return _doc->contains(key); }
  void Delete(const std::string& key) override;
  rt::Ref<KSJsonObject> Get(const std::string& key) const override;
  using IRegion::GetValue;
  using IRegion::TDictValue;
  using IRegion::TListValue;
  rt::Box GetValue(const std::string& key, const rt::Type& type) const override;
  void SetValue(const std::string& key, const rt::Box& value) override;
  std::optional<std::vector<rt::Box>> TListValue(const std::string& key, const rt::Type& type) const override;
  std::optional<rt::OrderedMap<std::string, rt::Box>> TDictValue(const std::string& key,
                                                                 const rt::Type& type) const override;
  void Dispose() override;

  // Both close the stream. Content that cannot be read throws and leaves the region empty.
  void WriteTo(const rt::Ref<rt::Stream>& stream);
  void ReadFrom(const rt::Ref<rt::Stream>& stream);
  void Clear();
  // Takes over what another region has read, under what was changed here since the last read or write.
  void LayOver(const rt::Ref<KSJsonRegion>& stored);
  // Makes plain JSON of the values whose types are of a game's module. They would hold its code, and mean nothing to
  // the game's next life.
  void MakePlain(const rt::Module& module);
  bool GetChanged() const { return _changed; }
  void SetChanged(bool value);
  // It has been written.
  void ResetChangeState();

 protected:
  bool IsList(const std::string& key) const override;
  bool IsDictionary(const std::string& key) const override;

 private:
  rt::Ref<IEncryptionProvider> GetUsedEncryptionProvider() const;

  const std::string _appId;
  const std::string _key;
  const rt::WeakRef<FileBasedRegionProvider> _provider;
  bool _changed = false;
  rt::EditedKeys _edited;
  bool _encrypt;
  rt::Ref<IEncryptionProvider> _customEncryptionProvider;
  rt::Ref<::Kestrum::Brio::KSJsonDictionary> _doc;
};

}  // namespace KSJson

using KSJson::KSJsonRegion;
using IFileBasedRegion = KSJsonRegion;

}  // namespace ZQV::Impl::Save
