#pragma once

struct TDataModule1;

// Sends users to the panels in use: one panel, or all with panel 0; users first to last, or all of them when one of
// both is 0, which clears the panel's users first. Users belong to the system; each panel gets all who have a group in
// any. Panels that don't keep the times between which a user is valid get a timed command for each instead.
void DownloadUsers(TDataModule1& site, int panel, int first, int last);
