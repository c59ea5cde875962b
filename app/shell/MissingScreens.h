#pragma once

namespace shell {

/// Gives each route whose feature the client doesn't have yet a handler that says so, where it
/// would otherwise abort. After the features have added theirs, on the main thread.
void answerRoutesWithoutScreen();

}  // namespace shell
