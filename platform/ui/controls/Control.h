#pragma once

#include <functional>
#include <map>
#include <vector>

#include "platform/ui/view/View.h"

namespace ui {

enum class ControlEvent { down, upInside, cancel, valueChanged, editingChanged };

/// A view that does something when it is touched. Handlers are kept: give them through weakly().
class Control : public View {
 public:
  using Handler = std::function<void(Control&)>;

  bool isEnabled() const { return enabled_; }
  virtual void setEnabled(bool enabled) { change(enabled_, enabled); }
  bool isSelected() const { return selected_; }
  virtual void setSelected(bool selected) { change(selected_, selected); }
  bool isHighlighted() const { return highlighted_; }
  virtual void setHighlighted(bool highlighted) { change(highlighted_, highlighted); }

  /// One that a second press takes back counts a double click as one.
  void setTakesDoubleClicks(bool takes) { takesDoubleClicks_ = takes; }

  void on(ControlEvent event, Handler handler);
  void onTap(Handler handler) { on(ControlEvent::upInside, std::move(handler)); }
  void offAll();
  /// As if a person had done it.
  void send(ControlEvent event);

  void touchesBegan(const Touch& touch) override;
  void touchesMoved(const Touch& touch) override;
  void touchesEnded(const Touch& touch) override;
  void touchesCancelled(const Touch& touch) override;

 protected:
  /// Return false to stop tracking.
  virtual bool beginTracking(const Touch& /*touch*/) { return true; }
  virtual bool continueTracking(const Touch& /*touch*/) { return true; }
  virtual void endTracking(const Touch& /*touch*/) {}
  virtual void stateChanged() { setNeedsDisplay(); }

 private:
  bool isNear(const Touch& touch) const;
  void change(bool& state, bool value) {
    if (std::exchange(state, value) != value) stateChanged();
  }

  std::map<int, std::pair<ControlEvent, Handler>> handlers_;
  int lastHandler_ = 0;
  bool enabled_ = true;
  bool selected_ = false;
  bool highlighted_ = false;
  bool tracking_ = false;
  bool takesDoubleClicks_ = true;
};

}  // namespace ui
