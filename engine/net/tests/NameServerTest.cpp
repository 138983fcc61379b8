/*
 * Puts its own getaddrinfo before the system's, so that lookups of one name block while a mutex is
 * held, and checks that another request, an abort and a timeout still get through. A counter tells
 * the test when its three lookups have begun. Other names go on to the real resolver.
 */
#include <dlfcn.h>
#include <netdb.h>

#include <atomic>
#include <mutex>
#include <thread>

#include "engine/net/WebRequest.h"
#include "engine/net/WebSocketClient.h"
#include "tests/support/HttpServer.h"
#include "tests/support/TestLoop.h"

// Stands in front of the system's resolver: while a test holds the lock, no name server answers for "silent.test".
static std::mutex nameServer;
static std::atomic<int> asked;
extern "C" int getaddrinfo(const char* node, const char* service, const addrinfo* hints, addrinfo** result) {
  if (node && std::string_view(node) == "silent.test") {
    // Counted before the lock is taken, or the test would wait forever for lookups that it holds
    // up itself.
    ++asked;
    std::lock_guard answer(nameServer);
    return EAI_AGAIN;
  }
  // RTLD_NEXT skips this definition, which would otherwise call itself.
  static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  return system(node, service, hints, result);
}

TEST(Network, NobodyWaitsForASilentNameServer) {
  rt::TestLoop loop;
  test::HttpServer server;
  server.Answer("/a", {.body = "x"});
  // Declared after the loop and the server, so it is released before they are destroyed.
  std::lock_guard silence(nameServer);
  auto aborted = rt::WebRequest::Get("http://silent.test/")->Send();
  auto late = rt::WebRequest::Get("http://silent.test/");
  late->SetTimeout(0.1);
  late->Send();
  auto socket = rt::New<rt::WebSocketClient>();
  const rt::Task<> connected = socket->Connect("ws://silent.test/", {});
  while (asked < 3) std::this_thread::yield();

  aborted->Abort();
  auto other = rt::WebRequest::Get(server.GetUrl("/a"))->Send();
  ASSERT_TRUE(loop.RunUntil([&] { return other->IsDone() && aborted->IsDone() && late->IsDone(); }));
  EXPECT_EQ(other->GetText(), "x");
  EXPECT_TRUE(late->HasTimedOut());
  // Drops the test's reference: the destructor aborts, which must end the pending Connect while
  // its lookup is still blocked.
  socket = nullptr;
  EXPECT_THROW(loop.Run(connected), rt::OperationCanceledException);
}
