#include "app/screens/ItemServices.h"

#include "base/Process.h"

void ItemServices::set(ItemServices services) {
  *base::shared<ItemServices>() = std::move(services);
}

ItemLook ItemServices::lookOf(const platform::Model* model) {
  const auto services = base::shared<ItemServices>();
  return model && services->look ? services->look(*model) : ItemLook();
}

void ItemServices::show(TZImageView& view, const platform::Model* model, int size,
                        ItemPicture picture) {
  const auto services = base::shared<ItemServices>();
  if (model && services->showPicture) services->showPicture(view, *model, size, picture);
}
