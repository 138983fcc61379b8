#pragma once
#include "engine/files/EditedKeys.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services/zqv/save/internal/FileBasedRegionProvider.h"

namespace ZQV::Impl::Save::KSJson {

// A region as a JSON document, whose members are its values. A value that is bytes is stored as Base64.
class KSJsonRegion : public rt::Object, public virtual IFileBasedRegion {
  RT_OBJECT(KSJsonRegion)
  using IEncryptionProvider = ::ZQV::Save::IEncryptionProvider;
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;
  KSJsonRegion(std::string appId, std::string key, rt::WeakRef<FileBasedRegionProvider> provider);

  const std::string& GetAppId() const override { return _appId; }
  const std::string& GetKey() const override { return _key; }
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

  void WriteTo(const rt::Ref<rt::Stream>& stream) override;
  void ReadFrom(const rt::Ref<rt::Stream>& stream) override;
  void Clear() override;
  void LayOver(const rt::Ref<IFileBasedRegion>& stored) override;
  void MakePlain(const rt::Module& module) override;
  bool GetChanged() const override { return _changed; }
  void SetChanged(bool value) override;
  void ResetChangeState() override;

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
  bool _encrypt = false;
  rt::Ref<IEncryptionProvider> _customEncryptionProvider;
  rt::Ref<::Kestrum::Brio::KSJsonDictionary> _doc;
};

}  // namespace ZQV::Impl::Save::KSJson
