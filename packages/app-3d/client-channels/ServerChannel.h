#pragma once
#include "services/zqv/request/Request.h"

// What the two client channels and their users share. Games implement the requests.
namespace App::Main {

enum class ServerType : int32_t { Http = 0, Socket = 1 };

class IServerRequest : public rt::Interface {
 public:
  RT_INTERFACE(IServerRequest)
  // A request without a number is refused.
  virtual int32_t GetID() const = 0;
};

class IHttpServerRequest : public virtual IServerRequest {
 public:
  RT_INTERFACE(IHttpServerRequest)
  virtual bool GetGet() const = 0;          // else it is posted
  virtual std::string GetHost() const = 0;  // empty: the channel's
  virtual std::string GetPath() const = 0;
  virtual float GetTimeout() const = 0;  // seconds
  virtual int32_t GetRetryCount() const = 0;
  virtual ::ZQV::Request::StringMap GetQuery() const = 0;
  virtual rt::Box GetBody() const = 0;  // any value that becomes JSON, or none
};

class ISocketServerRequest : public virtual IServerRequest {
 public:
  RT_INTERFACE(ISocketServerRequest)
  virtual int32_t GetSubID() const = 0;
  virtual std::optional<std::vector<uint8_t>> GetContent() const = 0;
};

template <class T>
struct IServerRespone {
  rt::Ref<IServerRequest> Request;
  T Content;
  int32_t Code = 0;
  std::exception_ptr Exception;
};

// A queue of requests to one server. They may be sent before the start, and from any thread; failures are logged. A
// channel stops by itself when the app ends.
template <class Respone>
class IServerManager {
 public:
  rt::Action<const Respone&> OnRecevied;
  virtual ServerType GetServerType() const = 0;
  virtual void Start() = 0;
  // Passes over a request of the other channel's kind.
  virtual void Send(const rt::Ref<IServerRequest>& request) = 0;
  virtual void Stop() = 0;

 protected:
  ~IServerManager() = default;
};

}  // namespace App::Main
