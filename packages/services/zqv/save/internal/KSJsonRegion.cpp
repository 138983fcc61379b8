#include "services/zqv/save/internal/KSJsonRegion.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/Module.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Bytes.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/save/internal/FileBasedRegionProvider.h"

namespace ZQV::Impl::Save::KSJson {

RT_CLASS(KSJsonRegion, RT_BASES(::ZQV::Save::IRegion));

using ::Kestrum::Brio::KSJsonDictionary;
using ::Kestrum::Brio::KSJsonList;
using ::Kestrum::Brio::KSJsonObject;
using ::Kestrum::Brio::KSJsonOptions;
using Json = ::Kestrum::Brio::KSJson;
using rt::Box;
using rt::Kind;
using rt::Ref;

namespace {

Ref<KSJsonOptions> Options() {
  auto options = rt::New<KSJsonOptions>();
  options->fastMode = FileBasedRegionProvider::useFastMode;
  return options;
}

void CheckKey(const std::string& key) {
  if (rt::IsBlank(key)) throw rt::ArgumentNullException("key");
}

std::string ReadText(const Ref<rt::Stream>& stream) {
  std::vector<uint8_t> bytes = stream->ReadToEnd();
  stream->Close();
  return rt::DecodeText(bytes);
}

// Lists and maps as the reader makes them, so that a value is the same before and after it was saved.
Ref<KSJsonObject> Wrap(const Box& value) {
  Kind kind = value.IsEmpty() ? Kind::Opaque : value.GetType()->GetKind();
  if (kind != Kind::List && kind != Kind::Map) return rt::New<KSJsonObject>(value);
  const rt::ContainerOps& container = value.GetType()->GetContainer();
  size_t size = container.size(value.GetData());
  auto item = [&](size_t i) {
    return Wrap(Box(container.element(), container.at(const_cast<void*>(value.GetData()), i)));
  };
  if (kind == Kind::List) {
    auto list = rt::New<KSJsonList>();
    for (size_t i = 0; i < size; ++i) list->push_back(item(i));
    return rt::New<KSJsonObject>(list);
  }
  auto dictionary = rt::New<KSJsonDictionary>();
  for (size_t i = 0; i < size; ++i)
    dictionary->insert(Box(container.key(), container.keyAt(value.GetData(), i)).Get<std::string>(), item(i));
  return rt::New<KSJsonObject>(dictionary);
}

// The lists and dictionaries themselves stay: other code of the game may still change them.
// A tree may hold itself, as long as nobody saves it.
void MakeValuePlain(Ref<KSJsonObject>& value, const rt::Module& module, int levels = 100) {
  if (!value || levels == 0) return;
  if (const auto list = value->AsList()) {
    for (auto& item : *list) MakeValuePlain(item, module, levels - 1);
  } else if (const auto dictionary = value->AsDictionary()) {
    for (auto& [key, item] : *dictionary) MakeValuePlain(item, module, levels - 1);
  } else {
    const rt::Object* object = value->GetRaw().GetObject();
    const rt::Type* type = object ? &object->GetType() : value->GetRaw().GetType();
    if (type && &type->GetModule() == &module) value = Json::Deserialize(Json::Serialize(value, Options()), Options());
  }
}

}  // namespace

KSJsonRegion::KSJsonRegion(std::string appId, std::string key, rt::WeakRef<FileBasedRegionProvider> provider,
                           Ref<IEncryptionProvider> customEncryptionProvider)
    : _appId(std::move(appId)),
      _key(std::move(key)),
      _provider(std::move(provider)),
      _encrypt(bool(customEncryptionProvider)),
      _customEncryptionProvider(std::move(customEncryptionProvider)) {
  Clear();
}

void KSJsonRegion::Clear() {
  _doc = rt::New<KSJsonDictionary>();
  _edited.Clear();
}

void KSJsonRegion::LayOver(const Ref<KSJsonRegion>& stored) {
  const size_t count = stored->_doc->size();
  _edited.LayOver(*stored->_doc, *_doc);
  // Only now it shows that a key was deleted which had not been read here.
  _changed = _changed || stored->_doc->size() < count;
  _doc = stored->_doc;
  _encrypt = _encrypt || stored->_encrypt;
}

void KSJsonRegion::MakePlain(const rt::Module& module) {
  for (auto& [key, value] : *_doc) rt::Guarded([&] { MakeValuePlain(value, module); });
}

void KSJsonRegion::ResetChangeState() {
  _changed = false;
  _edited.Clear();
}

void KSJsonRegion::SetChanged(bool value) {
  _changed = value;
  if (!value) return;
  auto provider = _provider.Lock();
  if (provider && provider->GetSavingPolicy() == ::ZQV::Save::SavingPolicy::Immediate) provider->Save();
}

std::vector<std::string> KSJsonRegion::GetKeys() const {
  std::vector<std::string> keys;
  for (const auto& [key, value] : *_doc) keys.push_back(key);
  return keys;
}

void KSJsonRegion::Delete(const std::string& key) {
  _edited.Add(key);
  if (_doc->erase(key)) SetChanged(true);
}

Ref<KSJsonObject> KSJsonRegion::Get(const std::string& key) const {
  CheckKey(key);
  auto found = _doc->find(key);
  return found == _doc->end() ? nullptr : found->second;
}

Box KSJsonRegion::GetValue(const std::string& key, const rt::Type& type) const {
  Ref<KSJsonObject> value = Get(key);
  if (!value || value->GetRaw().IsEmpty()) return {};
  if (value->GetRaw().GetType() == &type) return value->GetRaw();
  if (&type == &rt::TypeOf<Box>()) return value->Unwrap();
  bool isBytes = &type == &rt::TypeOf<rt::Bytes>() || &type == &rt::TypeOf<std::optional<rt::Bytes>>();
  if (isBytes && !value->AsList()) return rt::FromBase64(value->AsString().value_or(""));
  return value->To(type);
}

void KSJsonRegion::SetValue(const std::string& key, const Box& value) {
  CheckKey(key);
  auto* bytes = value.TryGet<std::vector<uint8_t>>();
  const Ref<KSJsonObject> saved = bytes ? Wrap(rt::ToBase64(*bytes)) : Wrap(value);
  _edited.Add(key);
  (*_doc)[key] = saved;
  SetChanged(true);
}

bool KSJsonRegion::IsList(const std::string& key) const {
  Ref<KSJsonObject> value = Get(key);
  return value && value->AsList();
}
bool KSJsonRegion::IsDictionary(const std::string& key) const {
  Ref<KSJsonObject> value = Get(key);
  return value && value->AsDictionary();
}

std::optional<std::vector<Box>> KSJsonRegion::TListValue(const std::string& key, const rt::Type& type) const {
  return IsList(key) ? Get(key)->AsList(type) : std::nullopt;
}
std::optional<rt::OrderedMap<std::string, Box>> KSJsonRegion::TDictValue(const std::string& key,
                                                                         const rt::Type& type) const {
  return IsDictionary(key) ? std::optional(Get(key)->AsDictionary(type)) : std::nullopt;
}

void KSJsonRegion::Dispose() {
  if (auto provider = _provider.Lock()) provider->DisposeRegion(this);
}

Ref<::ZQV::Save::IEncryptionProvider> KSJsonRegion::GetUsedEncryptionProvider() const {
  return _customEncryptionProvider ? _customEncryptionProvider : ::ZQV::Save::GetEncryptionProvider();
}

void KSJsonRegion::ReadFrom(const Ref<rt::Stream>& stream) {
  Clear();
  Ref<IEncryptionProvider> encryption = GetUsedEncryptionProvider();
  std::string text;
  if (encryption && encryption->IsEncrypted(stream)) {
    _encrypt = true;
    text = encryption->Decrypt(stream);
  } else {
    text = ReadText(stream);
  }
  if (text.empty())
    throw rt::InvalidDataException("读取的数据为空，可能被损坏或上次保存失败导致，重置存储内容，涉及对象：" + _key);
  Ref<KSJsonObject> value;
  try {
    value = Json::Deserialize(text, Options());
    // What breaks off in the middle is nothing to the reader, and it finds a number or a word in many a damaged text.
    if (!value || (!value->AsDictionary() && !value->AsList()))
      throw rt::InvalidDataException("the text is no complete JSON object");
  } catch (...) {
    throw rt::InvalidDataException("无法序列化对象，可能被损坏或上次保存失败导致，重置存储内容，涉及对象：" + _key,
                                   std::current_exception());
  }
  if (auto doc = value->AsDictionary()) _doc = doc;
}

// Each value by itself: one that cannot be written, such as an object that holds itself, costs none of the others.
void KSJsonRegion::WriteTo(const Ref<rt::Stream>& stream) {
  std::string text = "{";
  for (const auto& [key, value] : *_doc) {
    try {
      const std::string entry = Json::Serialize(rt::OrderedMap<std::string, Ref<KSJsonObject>>{{key, value}}, Options());
      text += (text.size() > 1 ? "," : "") + entry.substr(1, entry.size() - 2);
    } catch (...) {
      rt::LogException(std::make_exception_ptr(
          rt::InvalidDataException("无法json序列化 " + _key + ": " + key, std::current_exception())));
    }
  }
  text += "}";
  Ref<IEncryptionProvider> encryption = _encrypt ? GetUsedEncryptionProvider() : nullptr;
  if (encryption) return encryption->Encrypt(stream, text);
  stream->Write(rt::ByteView(text));
  stream->Close();
}

}  // namespace ZQV::Impl::Save::KSJson
