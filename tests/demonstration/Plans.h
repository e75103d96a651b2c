#pragma once

struct TDataModule1;

// Two plans that lead to one another, the head office and the yard, with icons for the simulated buildings' devices.
void createPlans(TDataModule1& site);
