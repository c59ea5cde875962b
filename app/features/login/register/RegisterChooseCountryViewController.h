#pragma once

#include "app/features/login/LoginPage.h"
#include "platform/ui/lists/TableView.h"

/// Lists the countries of the resource "AreaCode" by their first letter, and hands back the chosen
/// one. Main thread.
class RegisterChooseCountryViewController final : public login::LoginPage,
                                                  public ui::TableDataSource,
                                                  public ui::TableDelegate {
 public:
  using DidSelectCountry = std::function<void(const QString& country, const QString& code)>;

  explicit RegisterChooseCountryViewController(DidSelectCountry didSelectCountry);

  void viewDidLoad() override;

 private:
  void loadData();
  QString countryAt(ui::IndexPath path) const;

  int numberOfSections(ui::TableView&) override;
  int numberOfRowsInSection(ui::TableView&, int section) override;
  QString titleForHeaderInSection(ui::TableView&, int section) override;
  QStringList sectionIndexTitles(ui::TableView&) override { return indexLetters_; }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didSelectRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;

  const DidSelectCountry didSelectCountry_;
  QHash<QString, QString> countryToCode_;
  QHash<QString, QStringList> letterToCountryArray_;
  QStringList indexLetters_;
};
