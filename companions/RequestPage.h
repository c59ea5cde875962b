#pragma once

#include "companions/CompanionApp.h"
#include "platform/ui/pages/ViewController.h"

namespace companions {

/// The one screen of a companion app, in a window over the caller: what it was handed, with
/// "同意" and "拒绝". Main thread.
class RequestPage : public ui::ViewController {
 public:
  using Decided = std::function<void(bool agreed)>;

  static void show(const QString& appName, const Request& request, Decided decided);

  RequestPage(QString appName, Request request, Decided decided);
  void viewDidLoad() override;

 private:
  /// Both stack a view below the ones before.
  void addText(const QString& text, const QFont& font, const QColor& color);
  void addPicture(const QByteArray& file);
  void addButton(const QString& title, bool agrees, double y);
  void finish(bool agreed);

  const QString appName_;
  const Request request_;
  Decided decided_;
  double nextY_ = 56;
};

}  // namespace companions
