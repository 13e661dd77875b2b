# The tests count the syncs, so their own functions stand before those of the system.
target_link_options(${PROGRAM} PRIVATE -Wl,--export-dynamic-symbol=fsync -Wl,--export-dynamic-symbol=fdatasync)
