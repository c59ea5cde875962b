#pragma once

#include <QString>

namespace platform {

/// Replaces the character references of HTML 4.01, "&apos;" and numeric ones. What is none of them
/// stays as it is. Any thread.
QString decodedHtmlReferences(const QString& text);

/// Writes the XHTML special characters, from the quotation mark to the euro sign, as references.
QString escapedForHtml(const QString& text);

}  // namespace platform
