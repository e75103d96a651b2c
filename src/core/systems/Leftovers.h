#pragma once

struct TDataModule1;

// From now on, looks every few seconds for what a copy, an import or a delete has left unfinished, and erases it in the
// background once its program has ended.
void watchForLeftovers(TDataModule1& site);
