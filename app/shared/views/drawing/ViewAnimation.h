#pragma once

namespace ui {
class View;
}

/// Makes a view bounce for half a second, without changing it. 0 shrinks from three times its size,
/// 1 pops up, 2 is the nod of a check mark. Main thread.
void animationWithType(ui::View& view, int type);
inline void animationReboundEffect(ui::View& view) {
  animationWithType(view, 1);
}
