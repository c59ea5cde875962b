#pragma once

#include <functional>
#include <memory>

#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

class ZVUIOpenTypeAction;

class ZVUIOpenTypeActionDelegate {
 public:
  virtual ~ZVUIOpenTypeActionDelegate() = default;
  virtual void willSendToApp(ZVUIOpenTypeAction&) {}
};

/// Offers the local copy of a cloud file to other apps; it never downloads. A new offer replaces
/// the one before. Main thread.
class ZVUIOpenTypeAction : public ui::Object {
 public:
  /// True when an app has got the file, false when none can take it. Not called after a cancel.
  using AfterExecution = std::function<void(bool sent)>;

  static const std::shared_ptr<ZVUIOpenTypeAction>& sharedInstance();

  void executeInViewController(ui::ViewController& page, const ZelvarFilePtr& openedFile,
                               AfterExecution afterExecutionBlock = {});
  /// Forgotten when the menu of the next offer has gone.
  void setDelegate(ui::Weak<ZVUIOpenTypeActionDelegate> delegate) { delegate_ = delegate; }

 private:
  void presentMenu(ui::ViewController& page, const QString& path);

  AfterExecution afterExecutionBlock_;
  ui::Weak<ZVUIOpenTypeActionDelegate> delegate_;
  int offer_ = 0;
};
