#pragma once

#include <QByteArray>
#include <optional>

/// The server's proof of work: the X with G to the power of X equal to Y, modulo N. Counts up from
/// S, at most 10,000 times, and gives the last X when none fits. All numbers are unsigned and
/// big-endian. None for numbers that cannot be computed with, or only in minutes. Any thread.
std::optional<QByteArray> solveChallenge(const QByteArray& G, const QByteArray& N,
                                         const QByteArray& Y, const QByteArray& S);
