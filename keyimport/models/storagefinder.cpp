#include "keyimport/models/storagefinder.h"

#include <QTimer>
#include <utility>

std::shared_ptr<StorageFinder> StorageFinder::shared() {
    static std::weak_ptr<StorageFinder> known;
    auto finder = known.lock();
    if (!finder) known = finder = std::make_shared<StorageFinder>();
    return finder;
}

void StorageFinder::look() {
    if (std::exchange(asked_, true)) return;
    QTimer::singleShot(0, this, [this] {
        asked_ = false;
        worker_.start(
            [] {
                Storages storages;
                StoragesManager::getStoragesList(storages, false);
                return storages;
            },
            [this](const Storages& storages) { emit found(storages); });
    });
}
