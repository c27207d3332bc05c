// The form in which collected errors travel to another process: a list pack with one record for each error.
#pragma once

struct IComponentsFactory;
struct IOrvidErrorList;
struct IPack;

bool uerCreatePackFromCollectedErrors(IComponentsFactory* factory, IOrvidErrorList* errors, IPack** pack);
bool uerCreateCollectedErrorsFromPack(IComponentsFactory* factory, IPack* pack, IOrvidErrorList** errors);
