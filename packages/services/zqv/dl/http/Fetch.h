#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/net/WebRequest.h"
#include "engine/tasks/CancelToken.h"

// Small files into memory, and the sizes of files. These throw when no whole answer comes, also after `silence` seconds
// in which nothing arrives.
namespace ZQV::Impl::DL::Fetch {

// Blocks until the body is there. Returns none for a status other than 200.
std::optional<std::vector<uint8_t>> Body(const std::string& url, double silence);
// Blocks until the size is known. Returns -1 for a status other than 200, and when none is stated.
int64_t Size(const std::string& url, double silence);

// Throws for the status of a failure too.
rt::Task<std::vector<uint8_t>> BodyAsync(std::string url, double silence, rt::CancelToken token);
// Gives 0 for the status of a failure, and when no size is stated.
rt::Task<int64_t> SizeAsync(std::string url, double silence, rt::CancelToken token);

// Sends the request and waits for its end. An answer with the status of a failure is an answer too.
rt::Task<> Send(rt::Ref<rt::WebRequest> request, double silence, rt::CancelToken token);

// Writes the failure of a fetch to the log, unless the app has ended.
void LogWhilePlaying(const std::exception_ptr& error);

}  // namespace ZQV::Impl::DL::Fetch
