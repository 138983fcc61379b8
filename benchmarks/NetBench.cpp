/*
 * Fetches files of three sizes from a local server, by plain curl and by WebRequest, and by
 * WebRequest from disk as well. The benchmark's argument is both the size of the body and the name
 * of the file, so CheckSize can tell a short body from the argument alone.
 */
#include <curl/curl.h>

#include "benchmarks/Allocations.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/net/WebRequest.h"
#include "stand-ins/LocalServer.h"

// Web requests against plain curl: the same server, the same files, the body into memory.
namespace {

// A folder with one file of each size, named after it.
const std::string& Folder() {
  // Made at the first call and deleted with its files when the program ends.
  static const struct Content {
    std::string path = "/tmp/kestrum-bench-net";
    Content() {
      rt::Directory::Create(path);
      for (size_t size : {1'000, 1'000'000, 50'000'000})
        rt::File::WriteAllText(rt::Path::Combine(path, std::to_string(size)), std::string(size, 'x'));
    }
    ~Content() { rt::Directory::Delete(path); }
  } content;
  return content.path;
}

std::string Url(int64_t size) {
  // Folder() is finished before the server is, and statics end in reverse order, so the files
  // outlast the server.
  static rt::LocalServer server(Folder());
  return server.GetUrl(std::to_string(size));
}

void CheckSize(benchmark::State& state, size_t received) {
  if (received != static_cast<size_t>(state.range(0))) state.SkipWithError("the body is not whole");
}

// Curl takes a return value other than the count it passed as a failed write and ends the
// transfer.
size_t TakeBody(char* data, size_t, size_t count, void* body) {
  auto* bytes = static_cast<std::vector<uint8_t>*>(body);
  bytes->insert(bytes->end(), data, data + count);
  return count;
}

void PlainCurl(benchmark::State& state) {
  std::string url = Url(state.range(0));
  CURL* curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, TakeBody);
  curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, 256L << 10);
  // The handle is kept for all passes, so curl can use an open connection again. The body is new
  // each time, so its address is set anew.
  for (auto _ : state) {
    std::vector<uint8_t> body;
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);
    curl_easy_perform(curl);
    CheckSize(state, body.size());
  }
  curl_easy_cleanup(curl);
  state.SetBytesProcessed(state.iterations() * state.range(0));
}
BENCHMARK(PlainCurl)->Arg(1'000)->Arg(1'000'000)->Arg(50'000'000)->UseRealTime();

void Fetch(benchmark::State& state, const std::string& url) {
  for (auto _ : state) {
    auto request = rt::WebRequest::Get(url)->Send();
    while (!request->IsDone()) __builtin_ia32_pause();
    CheckSize(state, request->GetBytes().size());
    // Where it goes once its listeners have been told.
    rt::detail::RunPosted();
  }
  state.SetBytesProcessed(state.iterations() * state.range(0));
}

void WebRequestHttp(benchmark::State& state) { Fetch(state, Url(state.range(0))); }
BENCHMARK(WebRequestHttp)->Arg(1'000)->Arg(1'000'000)->Arg(50'000'000)->UseRealTime();

void WebRequestFile(benchmark::State& state) {
  // The folder's path begins with a slash, which gives the three slashes of a file URL without a
  // host.
  Fetch(state, "file://" + rt::Path::Combine(Folder(), std::to_string(state.range(0))));
}
BENCHMARK(WebRequestFile)->Arg(1'000)->Arg(1'000'000)->Arg(50'000'000)->UseRealTime();

}  // namespace
