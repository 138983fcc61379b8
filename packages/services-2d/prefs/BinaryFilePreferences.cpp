#include "services-2d/prefs/BinaryFilePreferences.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Cipher.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Prefs {

RT_CLASS(BinaryFilePreferences, RT_BASES(Preferences), RT_METHOD(GetDirectory), RT_METHOD(GetFullFileName));
RT_CLASS(BinaryFilePreferencesFactory, RT_BASES(AbstractFactory), RT_PROPERTY(Root).As("root"));

namespace {

void AppendText(rt::Bytes& bytes, const std::string& text) {
  size_t length = text.size();
  for (; length >= 0x80; length >>= 7) bytes.push_back(uint8_t(length) | 0x80);
  bytes.push_back(length);
  bytes.insert(bytes.end(), text.begin(), text.end());
}

std::string ReadPrefixedText(rt::Stream& stream) {
  int64_t length = 0;
  uint8_t group = 0x80;
  for (int shift = 0; group & 0x80; shift += 7) {
    if (shift > 28) throw rt::InvalidDataException("a length has more than five bytes");
    stream.ReadExactly({&group, 1});
    length |= int64_t(group & 0x7F) << shift;
  }
  if (length > stream.GetLength() - stream.GetPosition()) throw rt::EndOfStreamException("a text is cut off");
  std::string text(length, '\0');
  stream.ReadExactly({reinterpret_cast<uint8_t*>(text.data()), text.size()});
  return text;
}

}  // namespace

BinaryFilePreferences::BinaryFilePreferences(const std::string& name, rt::Ref<ISerializer> serializer,
                                             rt::Ref<IEncryptor> encryptor, std::string root)
    : Preferences(name, std::move(serializer), std::move(encryptor)), root(std::move(root)) {
  BinaryFilePreferences::Load();
}

std::string BinaryFilePreferences::GetDirectory() const {
  if (!rt::Path::StaysInside("./" + GetName() + ".dat"))
    throw rt::IOException("the name of the preferences leads out of their folder: " + GetName());
  return root + "/" + GetName().substr(0, GetName().rfind('/') + 1);
}

std::string BinaryFilePreferences::GetFullFileName() const {
  return GetDirectory() + rt::Path::GetFileName(GetName()) + ".dat";
}

void BinaryFilePreferences::Load() {
  const std::string path = GetFullFileName();
  const bool isRepeated = std::exchange(_isUnread, true);
  _isDamaged = false;
  Dict stored;
  try {
    std::optional<rt::Bytes> bytes = rt::File::ReadIfThere(path);
    _isUnread = false;
    if (bytes && !bytes->empty()) Decode(std::move(*bytes), stored);
  } catch (...) {
    _isDamaged = !_isUnread;
    if (_isDamaged || !isRepeated)
      Log::LogManager::GetLogger<BinaryFilePreferences>()->WarnFormat("Load failed,{0}",
                                                                      rt::ToText(std::current_exception()));
  }
  if (_isUnread) return;
  _edited.LayOver(stored, dict);
  dict = std::move(stored);
}

BinaryFilePreferences::Dict& BinaryFilePreferences::GetDict() {
  if (_isUnread) Load();
  return dict;
}

void BinaryFilePreferences::Decode(rt::Bytes bytes, Dict& entries) const {
  if (!encryptor) return ReadEntries(std::move(bytes), entries);
  try {
    ReadEntries(encryptor->Decode(bytes), entries);
  } catch (const rt::Exception&) {
    if (!entries.empty()) throw;
    // It may have been kept before the app had a key of its own. Some bytes of another key look right until they are
    // read.
    ReadEntries(rt::DecryptAes(bytes, DefaultEncryptor::DEFAULT_KEY, DefaultEncryptor::DEFAULT_IV), entries);
  }
}

void BinaryFilePreferences::ReadEntries(rt::Bytes bytes, Dict& entries) {
  auto stream = rt::New<rt::MemoryStream>(std::move(bytes));
  int32_t count;
  stream->ReadExactly({reinterpret_cast<uint8_t*>(&count), sizeof count});
  for (int32_t i = 0; i < count; ++i) {
    const std::string key = ReadPrefixedText(*stream);
    if (!entries.insert(key, ReadPrefixedText(*stream))) throw rt::InvalidDataException("a key comes twice: " + key);
  }
  if (count < 0 || stream->GetPosition() != stream->GetLength())
    throw rt::InvalidDataException("the number of entries does not fit the file");
}

rt::Bytes BinaryFilePreferences::WriteEntries() const {
  rt::Bytes bytes;
  for (int shift = 0; shift < 32; shift += 8) bytes.push_back(uint8_t(dict.size() >> shift));
  for (const auto& [key, value] : dict) {
    AppendText(bytes, key);
    AppendText(bytes, value);
  }
  return encryptor ? encryptor->Encode(bytes) : bytes;
}

bool BinaryFilePreferences::Save() {
  const std::string path = GetFullFileName();
  const bool isEmpty = GetDict().empty();
  if (!isEmpty) rt::Directory::Create(GetDirectory());
  try {
    if (_isUnread) throw rt::IOException("the old preferences cannot be read: " + path);
    if (_isDamaged) KeepDamagedFile();
    if (isEmpty)
      Delete();
    else
      rt::File::ReplaceAllBytes(path, WriteEntries());
    _edited.Clear();
    return true;
  } catch (const rt::IOException& error) {
    if (rt::StartsWithIgnoringCase(error.GetMessage(), "Disk Full"))
      rt::LogWarning(error.GetMessage() + "\n" + error.GetStackTrace());
    else
      rt::LogException(std::current_exception());
    return false;
  }
}

void BinaryFilePreferences::KeepDamagedFile() {
  const std::string path = GetFullFileName();
  std::string aside = path + ".damaged";
  for (int number = 2; rt::File::Exists(aside); ++number) aside = path + ".damaged" + std::to_string(number);
  // A copy, so that what could be read of it is still in place should the new file fail.
  if (rt::File::Exists(path)) rt::File::Copy(path, aside);
  _isDamaged = false;
}

void BinaryFilePreferences::Delete() {
  RemoveAll();
  rt::File::Delete(GetFullFileName());
  _isDamaged = false;
}

void BinaryFilePreferences::Remove(const std::string& key) {
  _edited.Add(key);
  GetDict().erase(key);
}

void BinaryFilePreferences::RemoveAll() {
  dict.clear();
  _isUnread = false;
}

std::string BinaryFilePreferences::ReadText(const std::string& key) {
  return ContainsKey(key) ? dict.at(key) : "";
}

void BinaryFilePreferences::WriteText(const std::string& key, const std::optional<std::string>& text) {
  if (!text) return Remove(key);
  _edited.Add(key);
  GetDict()[key] = *text;
}

rt::Ref<Preferences> BinaryFilePreferencesFactory::Create(const std::string& name) {
  return rt::New<BinaryFilePreferences>(name, GetSerializer(), GetEncryptor(), GetRoot());
}

}  // namespace Kestrum::Prefs
