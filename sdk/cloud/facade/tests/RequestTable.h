#pragma once

#include <gtest/gtest.h>

#include <QRegularExpression>

#include "base/testing/TempFolder.h"
#include "sdk/cloud/facade/testing/SdkPhone.h"
#include "sdk/cloud/files/testing/CloudPhone.h"

/// Runs a table of requests against the real service, in order, each on what the rows before it
/// have left.
class RequestTable : public ::testing::Test, public facade::testing::SdkPhone {
 protected:
  /// In the texts, * stands for anything.
  struct Row {
    const char* name;
    std::function<QString()> ask;
    const char* outcome;
    /// What somebody gets whom the service does not know.
    const char* refusal;
  };

  static constexpr uint64_t ada = 1;
  static constexpr uint64_t ben = 2;
  static constexpr uint64_t stranger = 99;

  RequestTable() {
    connect([this] {
      cloud = std::make_unique<service::Cloud>(folder_ / "cloud");
      cloud->addUser(ada, "Ada");
      cloud->addUser(ben, "Ben");
      return phone_ = std::make_shared<cloud::testing::CloudPhone>(*cloud, folder_ / "cache");
    });
    signIn(ada);
  }

  void signIn(uint64_t user) {
    run([&] {
      base::shared<ZelvarSDK>()->reset();
      phone_->uin = user;
    });
  }

  void check(const std::vector<Row>& rows) {
    for (const Row& row : rows) expect(row.name, row.ask(), row.outcome);
    signIn(stranger);
    for (const Row& row : rows) expect(row.name, row.ask(), row.refusal);
  }

  std::unique_ptr<service::Cloud> cloud;

 private:
  static void expect(const char* name, const QString& text, const char* pattern) {
    const QString expression = QRegularExpression::escape(pattern).replace("\\*", ".*");
    EXPECT_TRUE(text.contains(QRegularExpression(QRegularExpression::anchoredPattern(expression))))
        << name << ": " << text.toStdString() << " is not " << pattern;
  }

  const base::testing::TempFolder folder_;
  std::shared_ptr<cloud::testing::CloudPhone> phone_;
};
