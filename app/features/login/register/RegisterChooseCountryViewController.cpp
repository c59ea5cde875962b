#include "app/features/login/register/RegisterChooseCountryViewController.h"

#include <QFile>

#include "platform/foundation/Bundle.h"
#include "platform/foundation/records/PropertyList.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Label.h"

namespace {

constexpr char kCell[] = "Cell";

}  // namespace

RegisterChooseCountryViewController::RegisterChooseCountryViewController(
    DidSelectCountry didSelectCountry)
    : LoginPage("选择国家和地区", Qt::white), didSelectCountry_(std::move(didSelectCountry)) {}

void RegisterChooseCountryViewController::viewDidLoad() {
  loadData();
  const auto table = view()->add(std::make_shared<ui::TableView>());
  table->registerCell<ui::TableCell>(kCell);
  table->setDataSource(this);
  table->setDelegate(this);
  ui::Pin(table).edges();
}

void RegisterChooseCountryViewController::loadData() {
  QFile file(platform::Bundle::main()->resource("AreaCode", "plist"));
  if (!file.open(QIODevice::ReadOnly)) return;
  const QVariantMap table = platform::PropertyList::read(file.readAll()).toMap();
  const QStringList names = table.value("areaName").toStringList();
  const QStringList codes = table.value("areaCode").toStringList();
  const QStringList letters = table.value("areaFirstLetter").toStringList();
  for (qsizetype row = 0; row < names.size(); ++row) {
    const QString letter = letters.value(row);
    countryToCode_.insert(names[row], codes.value(row));
    if (!letterToCountryArray_.contains(letter)) indexLetters_ << letter;
    letterToCountryArray_[letter] << names[row];
  }
}

QString RegisterChooseCountryViewController::countryAt(ui::IndexPath path) const {
  return letterToCountryArray_.value(indexLetters_.at(path.section)).at(path.item);
}

int RegisterChooseCountryViewController::numberOfSections(ui::TableView&) {
  return static_cast<int>(indexLetters_.size());
}

int RegisterChooseCountryViewController::numberOfRowsInSection(ui::TableView&, int section) {
  return static_cast<int>(letterToCountryArray_.value(indexLetters_.at(section)).size());
}

QString RegisterChooseCountryViewController::titleForHeaderInSection(ui::TableView&, int section) {
  return indexLetters_.at(section);
}

ui::CellPtr RegisterChooseCountryViewController::cellForRowAtIndexPath(ui::TableView& table,
                                                                       ui::IndexPath path) {
  const auto cell = table.dequeue<ui::TableCell>(kCell);
  cell->textLabel()->setText(countryAt(path));
  return cell;
}

void RegisterChooseCountryViewController::didSelectRowAtIndexPath(ui::TableView&,
                                                                  ui::IndexPath path) {
  const QString country = countryAt(path);
  didSelectCountry_(country, countryToCode_.value(country));
  ui::pop(*this);
}
