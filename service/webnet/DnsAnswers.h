#pragma once

#include <string>
#include <string_view>

namespace service {

/// Whether the host is the domain or lies below it, whatever its case.
bool isInDomain(std::string_view host, const std::string& domain);

/// The response to a DNS query; empty for anything else. Knows one domain, all of whose hosts are
/// this machine, and refuses every other question.
std::string answerDns(std::string_view query, const std::string& domain);

}  // namespace service
