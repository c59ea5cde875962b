#pragma once

namespace notes {

/// Registers route::Note.
void addRoutes();

}  // namespace notes
