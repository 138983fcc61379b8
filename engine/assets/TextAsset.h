#pragma once
#include "engine/core/EngineObject.h"
#include "engine/crypto/Bytes.h"

namespace rt {

// A file as it is: a table, a text, anything that nobody else reads.
class TextAsset : public EngineObject {
  RT_OBJECT(TextAsset)
  explicit TextAsset(Bytes bytes) : _bytes(std::move(bytes)) {}
  const Bytes& GetBytes() const { return _bytes; }
  // As UTF-8, or what its byte-order mark says.
  std::string GetText() const;

 private:
  Bytes _bytes;
};

}  // namespace rt
