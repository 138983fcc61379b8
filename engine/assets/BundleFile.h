#pragma once
#include "engine/assets/BundleContent.h"
#include "engine/assets/ByteSource.h"

namespace rt {

// A bundle as a file. Numbers are little-endian:
//
//   0   "KESTRUMB"
//   8   uint32 version, uint32 number of assets, uint32 length of the texts, uint32 checksum, uint64 length of the file
//   32  for each asset: uint64 offset, uint64 size, uint32 CRC-32, uint32 name, uint32 type, uint32 0
//       texts: the app's id, names and types, each with a 0 at its end; name and type are places in there
//       the assets' bytes
//
// The checksum is the CRC-32 of table and texts. Since the table holds that of each asset, it stands for the whole
// bundle: it is checked when the bundle is opened, the assets' own when they are read.
class BundleFile : public BundleContent {
 public:
  // InvalidDataException for what is no sound bundle, or another one than the checksum says; 0 asks for none.
  BundleFile(std::string path, std::unique_ptr<ByteSource> source, uint32_t crc = 0);
  uint32_t GetCrc() const { return _crc; }

 protected:
  ByteView ReadEntry(const AssetEntry& entry, Bytes& buffer) const override;

 private:
  void ReadTable();
  std::unique_ptr<ByteSource> _source;
  Bytes _table;  // with the texts that the entries point into
  uint32_t _crc = 0;
};

struct AssetToPack {
  std::string name;
  std::string type;
  Bytes bytes;
};
// The same assets give the same bytes, in whatever order they come. ArgumentException for two of one name and type.
Bytes PackBundle(const std::string& appId, std::vector<AssetToPack> assets);

}  // namespace rt
