#pragma once

/// Seconds to wait for a page: on a busy machine, the browser engine takes its time to start.
constexpr double kPatience = 120;
