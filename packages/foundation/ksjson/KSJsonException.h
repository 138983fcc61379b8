#pragma once
#include "engine/core/Exception.h"

namespace Kestrum::Brio {

// A text that is no JSON. It carries a message of its own or what went wrong below.
class KSJsonDeserializeException : public rt::Exception {
 public:
  explicit KSJsonDeserializeException(std::string message) : Exception(std::move(message)) {}
  explicit KSJsonDeserializeException(std::exception_ptr inner = nullptr)
      : Exception("无法反序列化当前json字符串", std::move(inner)) {}
  std::string_view GetTypeName() const override { return "KSJsonDeserializeException"; }
};

// A value that cannot be written.
class KSJsonSerializeException : public rt::Exception {
 public:
  explicit KSJsonSerializeException(std::exception_ptr inner)
      : Exception("无法将当前对象序列化成json", std::move(inner)) {}
  std::string_view GetTypeName() const override { return "KSJsonSerializeException"; }
};

}  // namespace Kestrum::Brio
