#pragma once
#include "engine/core/Box.h"
#include "engine/core/Exception.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Why an operation of the world has failed, as its result tells it.
class IError : public rt::Interface {
  RT_INTERFACE(IError)
  virtual std::string ToString() const = 0;
};

class ExceptionError : public rt::Object, public IError {
  RT_OBJECT(ExceptionError)
  explicit ExceptionError(std::exception_ptr ex) : _ex(std::move(ex)) {}
  std::string ToString() const override;

 private:
  const std::exception_ptr _ex;
};

class StringError : public rt::Object, public IError {
  RT_OBJECT(StringError)
  // Takes a text, or the text of any value.
  explicit StringError(const rt::Box& value) : _str(value.ToString()) {}
  std::string ToString() const override { return _str; }

 private:
  const std::string _str;
};

}  // namespace Kestrum::Nimbo::SimWorld
