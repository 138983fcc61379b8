#pragma once
#include "stand-ins/LocalServer.h"

namespace test {

// The server that tests start on a free port of this machine; the host serves content with the same one.
//
//   test::TempFolder folder;
//   test::HttpServer server(folder.GetPath());
//   server.Misbehave("/big.zip", {.stallAfter = 1000});
//   Download(server.GetUrl("/big.zip"));
using HttpServer = rt::LocalServer;

}  // namespace test
