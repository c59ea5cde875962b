#include "sdk/login/facade/core/Challenge.h"

#include <gtest/gtest.h>

namespace {

std::optional<QByteArray> solve(const char* G, const char* N, const char* Y, const char* S) {
  const auto x = solveChallenge(QByteArray::fromHex(G), QByteArray::fromHex(N),
                                QByteArray::fromHex(Y), QByteArray::fromHex(S));
  return x ? std::optional(x->toHex()) : std::nullopt;
}

TEST(ChallengeTest, CountsUpToTheAnswerOrToItsLimit) {
  EXPECT_EQ(solve("02", "03fb", "20", "00"), "05");
  EXPECT_EQ(solve("02", "03fb", "20", "05"), "05");
  EXPECT_EQ(solve("02", "03fb", "00", "01"), "2711") << "no power is 0";
  EXPECT_FALSE(solve("02", "00", "01", "01"));
  EXPECT_FALSE(solve("02", QByteArray(4000, 'f'), "01", "01"));
}

}  // namespace
