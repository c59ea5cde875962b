#pragma once

#include <string>

namespace service {

/// A whole HTML page in the look that all pages of the cloud share. Title and body are HTML.
std::string page(const std::string& title, const std::string& body);

}  // namespace service
