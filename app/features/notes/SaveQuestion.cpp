#include "app/features/notes/SaveQuestion.h"

#include "platform/ui/pages/Alert.h"

void askWhetherToSave(ui::ViewController& page, const QString& question,
                      std::function<void(std::optional<bool> saves)> answer) {
  const auto alert = ui::Alert::make(question);
  alert->addButton("否");  // not the cancel button, which the escape key presses
  const int yes = alert->addButton("是");
  alert->setGone([answer = std::move(answer), yes](int index) {
    answer(index < 0 ? std::nullopt : std::optional(index == yes));
  });
  alert->show(&page);
}
