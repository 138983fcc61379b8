#pragma once
#include "engine/core/Disposable.h"
#include "engine/core/Enum.h"
#include "engine/files/Stream.h"
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"

// Data packs: read-only archives of what authors configured, named "lib.swmpa". For each key they hold the stored fields
// of one engine object.
//
//   "SWMPA" | version (1 byte) | size of the header (4) | header: key -> EntryHeader | entries: property -> bytes
//
// Header and entries are maps in the binary serializer's form.
namespace Kestrum::Nimbo::SimWorld::SWMP {

using Stowbin::SceneObjectFormatting::DataMap;

enum class ExceptionType : int32_t { FAIL_TO_LOAD_ARCHIVE = 100, ARCHIVE_NOT_FOUND = 101, FAIL_TO_LOAD_DATA = 200 };
RT_ENUM(ExceptionType, FAIL_TO_LOAD_ARCHIVE, ARCHIVE_NOT_FOUND, FAIL_TO_LOAD_DATA)

class SWMPLibraryException : public rt::Exception {
 public:
  SWMPLibraryException(SWMP::ExceptionType type, std::string_view message, std::exception_ptr inner = nullptr);
  std::string_view GetTypeName() const override { return "SWMPLibraryException"; }
  SWMP::ExceptionType GetExceptionType() const { return _type; }

 private:
  SWMP::ExceptionType _type;
};

class ILibraryArchive : public virtual rt::IDisposable {
  RT_INTERFACE(ILibraryArchive)
  static constexpr std::string_view SIGNATURE = "SWMPA";
  static constexpr int HEADER_SIZE_POS = 6;
  // Returns none where the archive does not have the key.
  virtual std::optional<DataMap> GetData(const std::string& key) = 0;

  // Reads the start of an archive, which must be readable and seekable, and keeps it open. SWMPLibraryException for
  // anything else.
  static rt::Ref<ILibraryArchive> Open(const rt::Ref<rt::Stream>& archiveStream);
};

class LibraryArchiveVer0 : public rt::Object, public ILibraryArchive {
  RT_OBJECT(LibraryArchiveVer0)
  static constexpr int VERSION = 0;
  struct EntryHeader {
    RT_RECORD(EntryHeader)
    int32_t offset = 0;  // from the end of the header
    int32_t length = 0;
  };
  using Headers = rt::OrderedMap<std::string, EntryHeader>;

  // Takes the stream over.
  explicit LibraryArchiveVer0(rt::Ref<rt::Stream> archiveStream);
  std::optional<DataMap> GetData(const std::string& key) override;
  void Dispose() override;

 private:
  rt::Ref<rt::Stream> _stream;
  Headers _headers;
  int64_t _baseReadOffset = 0;
  bool _disposed = false;
};

}  // namespace Kestrum::Nimbo::SimWorld::SWMP
