#pragma once

#include <QString>

namespace platform {

/// For pages that show HTML from elsewhere, such as a note with text pasted from any web page: it
/// keeps its colours and sizes, but stays in its place and fits the screen.
inline constexpr char kForeignHtmlStyle[] = R"(
body { overflow-wrap: break-word; }
body * {
  box-sizing: border-box;
  position: static !important;
  float: none !important;
  transform: none !important;
  max-width: 100% !important;
  line-height: inherit !important;
  contain: none !important;
}
body :not(img, video, hr) {
  height: auto !important;
  max-height: none !important;
  -webkit-line-clamp: none !important;
}
body :not(img, video, td, th) { min-width: auto !important; flex-shrink: 1 !important; }
body :not(img, video, table, pre) { overflow: visible !important; }
body :not(.placeholder, .failed) { opacity: 1 !important; }
pre, [style*="white-space:pre"], [style*="white-space: pre"] { white-space: pre-wrap !important; }
[style*="display: grid"], [style*="display: contents"], [style*="display: -webkit-box"] {
  display: block !important;
}
:not([style*="display: flex"], [style*="display: inline-flex"]) > [style*="display: flex"] {
  overflow-x: auto !important;
}
[style*="font-size: 0px"] { font-size: inherit !important; }
li { display: list-item !important; }
[style*="margin-left: -"] { margin-left: 0 !important; }
[style*="nowrap"] { white-space: normal !important; }
[style*="min-content"] { width: auto !important; }
table { display: block !important; width: fit-content !important; overflow-x: auto !important; }
ul, ol { padding-left: 24px !important; }
blockquote { margin: 4px 0; padding-left: 12px; border-left: 3px solid #d5dae2; }
img, video { height: auto; }
)";

/// Replaces the character references of HTML 4.01, "&apos;" and numeric ones. What is none of them
/// stays as it is. Any thread.
QString decodedHtmlReferences(const QString& text);

/// Writes the XHTML special characters, from the quotation mark to the euro sign, as references.
QString escapedForHtml(const QString& text);

}  // namespace platform
