#pragma once

#include <QJsonArray>

#include "app/services/notices/ZVRatingPolicyModel.h"
#include "app/services/notices/ZVSplashPolicy.h"
#include "platform/foundation/Error.h"

/// The client of the operations service, which places content on numbered boards. It has no state.
/// Any thread; completions come on main, and without one nothing is sent. No error and no result
/// means that the board is empty.
class ZVAdvenoEngine {
 public:
  template <class Result>
  using Completion = std::function<void(const platform::Error& error, const Result& result)>;
  using RatingModels = QList<std::shared_ptr<ZVRatingPolicyModel>>;
  using SplashModels = QList<std::shared_ptr<ZVSplashPolicyModel>>;

  /// Over the long connection. The request also reports the counts of the campaign shown last.
  static void getSplashPolicyWithReportData(const ZVSplashPolicyStat* report,
                                            Completion<SplashModels> completion);

  // Over HTTP.
  static void getRatingStrategy(Completion<RatingModels> completion);
  static void getSplashStrategy(Completion<SplashModels> completion);
  static void getStrategyWithBoardID(const QString& board, Completion<QJsonArray> completion);
  static void getStrategyWithParams(const QVariantMap& params, bool multiple,
                                    Completion<QJsonValue> completion);

 private:
  static platform::Error errorWithText(const QString& text) {
    return {"ZVAdvenoEngine", 700, text};
  }
  /// The JSON value of a response of the form "datapack(...);".
  static std::pair<platform::Error, QJsonValue> unwrap(const QByteArray& body);
};
