#pragma once

#include "app/shared/views/controls/UWRefreshView.h"

/// Pull to refresh for any list. Main thread.

/// Null when the list has no header.
std::shared_ptr<UWRefreshView> refreshView(const ui::ScrollView& list);
/// Takes the place of the one that is there; null removes it.
void setRefreshView(ui::ScrollView& list, const std::shared_ptr<UWRefreshView>& header);
/// A list that has a header keeps it, with its old block.
std::shared_ptr<UWRefreshView> addTopRefreshViewWithDidRefreshBlock(
    ui::ScrollView& list, UWRefreshView::StartBlock block);

// These do nothing without a header.
void beginTopRefreshing(ui::ScrollView& list);
void endRefreshAfterDelay(ui::ScrollView& list, double seconds);
void errorEndRefreshAfterDelay(ui::ScrollView& list, double seconds);
void cancelAfterDelayEndRefresh(ui::ScrollView& list);
