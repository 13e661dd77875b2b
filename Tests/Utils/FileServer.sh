# Starts a program in a network whose only computer is a file server that announces itself. Runs in namespaces of
# its own, as user 1, where these daemons leave nothing behind.
set -e
ip link set lo up
for folder in /run /var/lib/samba /var/cache/samba /var/log/samba; do mount -t tmpfs none $folder; done
mkdir /run/samba /var/lib/samba/private

# Both daemons want users that have no number here.
printf 'avahi:x:1:1::/:/bin/sh\nnobody:x:1:1::/:/bin/sh\n' >/run/passwd
printf 'avahi:x:1:\n' >/run/group
mount --bind /run/passwd /etc/passwd
mount --bind /run/group /etc/group

export DBUS_SYSTEM_BUS_ADDRESS=unix:path=/run/bus
dbus-daemon --session --fork --address=$DBUS_SYSTEM_BUS_ADDRESS

printf '[server]\nhost-name=nas\nuse-ipv6=no\n' >/run/avahi.conf
avahi-daemon --file=/run/avahi.conf --no-chroot --no-drop-root --no-rlimits --daemonize

cat >/run/smb.conf <<END
[global]
disable netbios = yes
printing = bsd
[public]
comment = for all
path = /run
guest ok = yes
[laser]
path = /run
guest ok = yes
printable = yes
END
smbd --daemon --configfile=/run/smb.conf
"$@"
